#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/connector/tolm_document.h"

#include "foundation/dynamic_array.h"

class BODY;
class ENTITY;
class KO_ASSEMBLY;
class KO_PART;
class Ko_AssemblyTag;
class Ko_PlacedPieces;

// For bodies that a repair took apart or deleted: wherever one of the assemblies, or any below them, places a whole, each
// of its pieces gets a placement of its own, and what is gone is placed no more.
void ko_replace_placed(VORNDynamicArray<Ko_AssemblyTag*> const& assemblies, std::vector<VORNTolmDocument::Piece> const& pieces);

// An export's turn in one assembly. The last one in KO_ASSEMBLY::exports has it.
class Ko_ExportTurn {
public:
    using PiecesOf = std::unordered_map<ENTITY const*, std::vector<BODY*>>;
    Ko_ExportTurn(Ko_PlacedPieces& owner, KO_ASSEMBLY* assembly);

    void Take();                                               // from whoever has it
    bool HasIt() const  { return !exports_->empty() && exports_->back() == this; }
    bool IsPlaced() const { return isPlaced_; }
    void PlacePieces(PiecesOf const& piecesOf);
    void SetPlaced()    { isPlaced_ = true; }                  // once nothing takes that back any more
    void PlaceWholes();
    void Leave() noexcept { std::erase(*exports_, this); }
    void PassOn() noexcept;                                    // after that, to the one before

private:
    struct Placement {
        KO_PART* part;
        BODY*    piece;
        BODY*    whole;                                        // null: the part was made for the piece
    };

    Ko_PlacedPieces*                             owner_;
    KO_ASSEMBLY*                                 assembly_;
    std::shared_ptr<std::vector<Ko_ExportTurn*>> exports_;     // outlives its assembly here
    bool                                         isPlaced_ = false;     // then these stand in the assembly:
    std::vector<Placement>                       placements_;
};

// The bodies that an export sends in place of a host's. Wherever its assemblies place a whole, its pieces stand in its stead.
//
// Exports that share an assembly take turns in it: it places the pieces of the one that was asked last, and when that has
// gone, those of the one before. What they don't share is each one's own all the time.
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
    friend class Ko_ExportTurn;
    void PlacePieces();                                        // where it has the turn

    std::vector<Ko_ExportTurn> turns_;                         // in the assemblies, with all below
    Pieces                     pieces_;
    bool                       isPlaced_ = false;              // in all of them
};
