/*
 * Keeps an ordered list of body pointers and finds, for a piece made in repair, the body it came
 * from.
 */
#include "model/ko_cocoontag.h"

Ko_CocoonTag::Ko_CocoonTag(VORNDynamicArray<Ko_BodyTag*> bodies) : bodies_(std::move(bodies)) {}

Ko_CocoonTag::~Ko_CocoonTag() = default;

void Ko_CocoonTag::insertSolids(Ko_BodyTag* body) { bodies_.add(body); }

void Ko_CocoonTag::appendSolids(VORNDynamicArray<Ko_BodyTag*> bodies) {
    for (Ko_BodyTag* const body : bodies) bodies_.add(body);
}

void Ko_CocoonTag::setBodyVector(VORNDynamicArray<Ko_BodyTag*> bodies) { bodies_ = std::move(bodies); }

// After noteWhole(b, a) and then noteWhole(c, b), one lookup leads from c to a.
Ko_BodyTag* Ko_CocoonTag::wholeOf(Ko_BodyTag* body) const {
    auto const found = wholes_.find(body);
    return found == wholes_.end() ? body : found->second;
}
