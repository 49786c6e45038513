#pragma once

#include <vector>

class BODY;
class ENTITY;
class VERTEX;

// Within each of these, vertices may be one: the shells of a body, and all of a wire body, whose wires have a shell each.
// None when the kernel can't tell.
std::vector<ENTITY*> partsToMerge(BODY* body);

// Finds the vertices that lie closer together than QEBresabs: a cluster each, in the order given.
//
// The last one of a cluster is to be kept: all others lie that close to it. Vertices without a point have no company.
std::vector<std::vector<VERTEX*>> coincidentVertices(std::vector<VERTEX*> const& vertices);

// Merges a cluster into its last member, by calls of merge(removed, kept). Pair by pair, not one after the other: so each
// edge changes hands only a few times, however many vertices meet.
template <class Member, class Merge>
void foldTogether(std::vector<Member> const& cluster, Merge const& merge)
{
    int const last = static_cast<int>(cluster.size()) - 1;
    for (int step = 1; step <= last; step *= 2)
        for (int i = last; i >= step; i -= 2 * step) merge(cluster[i - step], cluster[i]);
}

// Every vertex below the entity then records one edge of each edge group at it; see Ko_EdgeProcessor.
void settleRecords(ENTITY* below);

// Wires that share a vertex become one, whose links lead from each edge to all others. Points stay what they are,
// and so do all wires when the user wants one for each edge.
void joinWires(ENTITY* below);
