#pragma once

#include <memory>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/runtime/history.h"

#include "foundation/dynamic_array.h"
#include "foundation/hash_map.h"
#include "model/VORNKOBodyCache.h"
#include "model/VORNKOShellCache.h"

class COEDGE;
class FACE;
class LOOP;
class SHELL;
class WIRE;
class Ko_BodyTag;
class Ko_CoedgeTag;
class Ko_EdgeTag;
class Ko_FaceTag;
class Ko_LoopTag;
class Ko_LumpTag;
class Ko_ShellTag;
class Ko_VertexTag;

// The body that an exporter walks through: its topology as it was when it was prepared, and where the last questions led,
// from where the next ones are a step away.
//
// It answers for every entity. About the prepared body it knows best; of others it asks the views, which read the records
// that all documents share (Ko_DocumentTag::bodyCacheMap), or else the kernel. Those records can go at any time, when
// another thread opens a document; what is remembered here stays until the next body.
//
// Entities are known by their numbers: the address of one that has gone may serve another.
class Ko_PreparedBody {
public:
    void prepare(Ko_BodyTag* body);                            // in place of the last one; its shared record is there
    void release(Ko_BodyTag const* body);                      // it is about to change or to go

    // What the prepared topology answers, or else the view, which has members of the same names. Null: 0 or null.
    //
    //     body.answer(shell, [i](auto const& known) { return known.getFaceAt(i); })
    template <class View, class Question>
    auto answer(View const* view, Question const& question) const -> decltype(question(*view))
    {
        if (!view) return {};
        auto const* const topology = topologyOf(*view);
        return topology ? question(*topology) : question(*view);
    }
    std::shared_ptr<VORNKOBodyContents const> contentsOf(Ko_BodyTag const& body) const;

    // By index, at the cost of a step when the index follows the last one. Null: outside.
    Ko_ShellTag*  shellOf(Ko_LumpTag const& lump, int i) const;
    Ko_FaceTag*   faceOf(Ko_ShellTag const& shell, int i) const;
    Ko_LoopTag*   loopOf(Ko_FaceTag const& face, int i) const;
    Ko_CoedgeTag* coedgeOf(Ko_LoopTag const& loop, int i) const;
    Ko_CoedgeTag* coedgeOf(Ko_EdgeTag const& edge, int i) const;

    // Lists that are gathered anew for a count, and kept for the questions that follow it.
    ENTITY_LIST const&                   edgesOf(WIRE* wire, bool anew) const;
    VORNDynamicArray<Ko_EdgeTag*> const& edgesAt(Ko_VertexTag const& vertex, bool anew) const;

private:
    VORNKOBodyCache const*  topologyOf(Ko_BodyTag const& body) const;              // null: not prepared
    VORNKOShellCache const* topologyOf(Ko_ShellTag const& shell) const;

    template <class Member> struct Place {                     // in a long ring or chain
        int     owner  = -1;
        int     index  = 0;
        Member* member = nullptr;
    };
    struct Recent {
        Place<COEDGE>                 coedge;                  // round a loop
        Place<COEDGE>                 use;                     // round an edge
        Place<LOOP>                   loop;
        Place<FACE>                   face;
        Place<SHELL>                  shell;
        int                           wire   = -1;
        ENTITY_LIST                   wireEdges;
        int                           vertex = -1;
        VORNDynamicArray<Ko_EdgeTag*> vertexEdges;
        unsigned                      prunes = detail::prunes.load(std::memory_order_relaxed);     // at the time
    };
    Recent& recent() const;                                    // empty when entities may have been freed since

    int                                                       body_ = -1;
    std::shared_ptr<VORNKOBodyCache const>                    topology_;
    VORNHashMap<int, std::shared_ptr<VORNKOShellCache const>> shells_;
    mutable Recent                                            recent_;     // ask recent()
};
