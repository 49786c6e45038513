#pragma once

#include <vector>

#include "platform/connector/tolm_document.h"

#include "foundation/dynamic_array.h"

class Ko_AssemblyTag;

// For bodies that a repair took apart or deleted: wherever one of the assemblies, or any below them, places a whole, each
// of its pieces gets a placement of its own, and what is gone is placed no more.
void ko_replace_placed(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, std::vector<VORNTolmDocument::Piece> const& pieces);

// For bodies that go out in pieces: each of these is placed in the whole's stead, until the wholes come back.
void ko_place_pieces(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, std::vector<VORNTolmDocument::Piece> const& pieces);
void ko_place_wholes(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, std::vector<VORNTolmDocument::Piece> const& pieces);
