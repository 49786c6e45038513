/*
 * Groups come either from decorate, of whose result the first is handed back, or, for the filter,
 * from a bare QEBGROUP that has its type set afterwards.
 */
#pragma once

#include <vector>

#include "platform/connector/attrib_transfer.h"
#include "tests/support/sample_bodies.h"

// The kinds of groups that a document may have.
inline QEBGROUP* layer(int number, std::vector<ENTITY*> const& members = {})
{
    return decorate(members, {.layer = number}).front();
}
inline QEBGROUP* selectionSet(char const* name, std::vector<ENTITY*> const& members = {})
{
    return decorate(members, {.selection_set = name}).front();
}
inline QEBGROUP* layerFilter()
{
    auto* const filter = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(filter, Ko_AttribTransfer::LayerFilterGroup);
    return filter;
}
