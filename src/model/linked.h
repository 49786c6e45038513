#pragma once

#include "foundation/dynamic_array.h"

// What the kernel links element by element, counted, indexed and listed: chains, which end at null, and rings, which end
// where they began. The link says how to go on from an element.
//
//     countLinked(loop->start(), byNext)                     // the coedges of a loop
//     linkedAt(edge->coedge(), byPartner, 1)                 // the second use of an edge
//     linkedViews<Ko_ShellTag>(lump->shell(), byNext)        // the shells of a lump

inline constexpr auto byNext    = [](auto const* element) { return element->next(); };
inline constexpr auto byPartner = [](auto const* element) { return element->partner(); };

// A damaged ring may never lead back to its first element. It then meets a landmark, which moves on at each doubling of
// the way, and ends there: some elements count twice, but no walk is endless.
template <class Element, class Link>
int countLinked(Element* first, Link link)
{
    int count = 0;
    Element* landmark = first;
    for (Element* at = first; at; at = link(at)) {
        if (count > 0 && (at == first || at == landmark)) break;
        if ((count & (count - 1)) == 0) landmark = at;
        ++count;
    }
    return count;
}

template <class Element, class Link>
Element* linkedAt(Element* first, Link link, int index)        // null outside the count
{
    if (index < 0) return nullptr;
    Element* at = first;
    for (int passed = 0; at && passed < index; ++passed) {
        at = link(at);
        if (at == first) return nullptr;
    }
    return at;
}

template <class View, class Element, class Link>
VORNDynamicArray<View*> linkedViews(Element* first, Link link)
{
    VORNDynamicArray<View*> views;
    Element* at = first;
    for (int left = countLinked(first, link); left > 0; --left, at = link(at)) views.add(View::of(at));
    return views;
}
