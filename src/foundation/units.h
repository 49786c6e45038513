#pragma once

#include "foundation/export.h"

class VORNDocument;

// Makes the unit of the kernel's current file the framework's read unit.
VORN_TOLM_EXPORT void setTolmReadFileUnit();

// The other way: the kernel's file takes the document's unit, or the conversion at work, if there is one. Without a document,
// a unit or a file: nothing.
void setTolmFileUnit(VORNDocument* document);

// From now on the conversion at work counts lengths in the document's unit. Outside of one, or without a unit: nothing.
void ko_work_in_unit_of(VORNDocument* document);

// One millimetre in the unit of the conversion, or else of the kernel's file; 1.0 when that says none. For lengths that are
// chosen, not measured.
double ko_millimetre();

// What is too small to be meant, chosen in millimetres, in the same unit. At least five times as long as points
// may be apart: where that is a metre, millimetres alone could come to less.
double ko_small_length(double millimetres);
