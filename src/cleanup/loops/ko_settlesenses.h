#pragma once

class ENTITY_LIST;

// Turns the faces that look the wrong way, and the loops and edges that run there. What is sound as told stays.
//
// Whether each of them is wrong is a question of its own. Nothing answers it alone, but much tells that two answers are the
// same, or opposite: edges where two loops meet, loops that bound one region, surfaces that go on smoothly. The surest is
// heard first, and what contradicts it is ignored. What hangs together then is right or wrong as a whole: the fewest faces
// change. Once anything has changed in a lump, its closed pieces look outwards, and its cavities inwards.
//
// Faces that are not listed count as right and stay as they are, so a single one can be settled, too. A twisted band stays,
// and so does part of a ball of which nobody can tell whether it is a knob or a dimple. Call it in an all-or-nothing block:
// faces are turned to find out whether they would be sound.
//
// Told any way are faces of which the source names no more than the contours: on a surface that closes all round these bound
// either side. Where neither loops nor seams say which is meant, it is the smaller one.
void ko_settle_senses(ENTITY_LIST const& faces, bool areToldAnyWay = false);
