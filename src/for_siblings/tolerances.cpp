/*
 * Gives the shared settings their starting values.
 */
#include "for_siblings/tolerances.h"

#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"

// Stands first because objects in one file are initialised in the order of their definition.
static mmgr_start const start;

double Ko_Def::pt3Snap = QEBresabs;
double Ko_Def::vec3Snap = QEBresabs;
double Ko_Def::pt2Snap = QEBresabs;
double Ko_Def::edgeHealTol = QEBresabs;
double Ko_Def::vertexHealTol = QEBresabs;
int Ko_Def::checkLevel = 0;
