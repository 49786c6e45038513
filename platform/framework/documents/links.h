#pragma once

#include <string>

#include "platform/framework/base/result.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/identifier.h"

#pragma GCC visibility push(default)

struct VORNRepLink {
    VORNRepLink(VORNIdentifier const& source, VORNIdentifiers const& targets);
    VORNIdentifier  source;
    VORNIdentifiers targets;
};

class VORNRepLinker {                                                // link table of a source document
public:
    QEBIResult DeclareLink(VORNRepLink const& link);
    QEBIResult GetLinkedEntities(VORNIdentifier const& source, VORNIdentifiers& targets) const;
    static bool Replace(VORNIdentifier const& old, VORNIdentifier const& by);  // in the table that has old as a target; false: none has
    void       NotifyPostProcessed();                                // asked by the post-processing thread; counted only
    int        GetNumberOfLinks() const;
    VORNRepLink const& GetLinkAt(int index) const;
};

class VORNEndTranslateEntityEvent : public QEBCEventOf<VORNEndTranslateEntityEvent> {
public:
    VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source, VORNIdentifier const& created);
    VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source, VORNIdentifiers const& created);
    static void Fire(QEBIResult result, VORNIdentifier const& source, VORNIdentifier const& created);
    static void Fire(QEBIResult result, VORNIdentifier const& source, VORNIdentifiers const& created);
    std::string Describe() const override;
    QEBIResult result;  VORNIdentifier source;  VORNIdentifiers created;
};

class VORNEndProcessEntityEvent : public QEBCEventOf<VORNEndProcessEntityEvent> {
public:
    VORNEndProcessEntityEvent(QEBIResult result, VORNIdentifier const& replaced, VORNIdentifier const& by, bool first, bool second);
    static void Fire(QEBIResult result, VORNIdentifier const& replaced, VORNIdentifier const& by, bool first, bool second);
    std::string Describe() const override;
    QEBIResult result;  VORNIdentifier replaced, by;  bool first, second;      // always true, false here
};

#pragma GCC visibility pop
