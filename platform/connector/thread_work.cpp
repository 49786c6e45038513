/*
 * Out-of-line bodies that add nothing to the base class; the destructor's definition anchors the
 * vtable here.
 */
#include "platform/connector/thread_work.h"

VORNTolmThreadWorkBase::VORNTolmThreadWorkBase() = default;
VORNTolmThreadWorkBase::~VORNTolmThreadWorkBase() = default;

void VORNTolmThreadWorkBase::InitializeThreadWorkBase() {}
void VORNTolmThreadWorkBase::TerminateThreadWorkBase() {}
