/*
 * Derives equality and order of framework strings from the sign of compareTo.
 */
#include "foundation/text.h"

bool operator==(VORNString const& a, VORNString const& b) { return a.compareTo(b) == 0; }
bool operator<(VORNString const& a, VORNString const& b) { return a.compareTo(b) < 0; }
