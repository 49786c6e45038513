#pragma once

#include <memory>
#include <vector>

#include "platform/connector/tolm_document.h"

#include "foundation/dynamic_array.h"

class BODY;
class KO_ASSEMBLY;
class KO_PART;
class Ko_AssemblyTag;

// For bodies that a repair took apart or deleted: wherever one of the assemblies, or any below them, places a whole, each
// of its pieces gets a placement of its own, and what is gone is placed no more.
void ko_replace_placed(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, std::vector<VORNTolmDocument::Piece> const& pieces);

// The bodies that an export sends in place of a host's. Wherever its assemblies place a whole, its pieces stand in its stead.
//
// Exports that share an assembly take turns in it: it places the pieces of the one that began last, and when that has gone,
// those of the one before.
class Ko_PlacedPieces {
public:
    using Pieces = std::vector<VORNTolmDocument::Piece>;
    Ko_PlacedPieces() = default;
    ~Ko_PlacedPieces() { Leave(); }
    Ko_PlacedPieces(Ko_PlacedPieces const&) = delete;
    Ko_PlacedPieces& operator=(Ko_PlacedPieces const&) = delete;

    // These two raise errors. The assemblies then place the wholes, until somebody has a turn.
    void Set(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, Pieces pieces);      // in place of those so far
    void TakeTurn();

    Pieces const& Get() const { return pieces_; }
    Pieces        Leave() noexcept;                            // the pieces, which nothing places any more. None where an open
                                                               // block would need memory for that, and there is none

private:
    struct Placement {
        KO_ASSEMBLY* assembly;
        KO_PART*     part;
        BODY*        piece;
        BODY*        whole;                                    // null: the part was made for the piece
    };

    void StepBack();
    void PlacePieces();
    void PlaceWholes();

    struct Place {                                             // KO_ASSEMBLY::exports outlives its assembly here
        KO_ASSEMBLY* assembly;
        std::shared_ptr<std::vector<Ko_PlacedPieces*>> exports;
    };

    std::vector<Place>     places_;                            // the assemblies, with all below
    Pieces                 pieces_;
    bool                   hasTurn_ = false;                   // then these stand in the assemblies:
    std::vector<Placement> placements_;
};
