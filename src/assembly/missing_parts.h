#pragma once

#include <set>
#include <string>
#include <utility>

class VORNAssemblyExporter;
class VORNIdentifier;

// Who tells what an assembly lacks, and why. Whoever leaves something out says it here:
//
//     The part "wheel" was left out: it could not be read
//
// A part or sub-assembly is told once, however often it is placed, and so are components of one name.
class MissingParts {
public:
    enum Kind { Component, Part, SubAssembly };
    void Tell(VORNAssemblyExporter& source, Kind kind, VORNIdentifier const& id, std::string const& why);

private:
    std::set<std::pair<void*, std::string>> told_;             // by definition; null for components
};
