#include "platform/connector/thread_work.h"

VORNTolmThreadWorkBase::VORNTolmThreadWorkBase() = default;
VORNTolmThreadWorkBase::~VORNTolmThreadWorkBase() = default;

void VORNTolmThreadWorkBase::InitializeThreadWorkBase() { running_ = true; }
void VORNTolmThreadWorkBase::TerminateThreadWorkBase() { running_ = false; }
bool VORNTolmThreadWorkBase::IsRunning() const { return running_; }
