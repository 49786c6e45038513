#pragma once

#include <memory>

#include "platform/framework/base/text.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/documents/document.h"

#pragma GCC visibility push(default)

class ENTITY;

class Gk_ImportContext {                                             // plain record; destroying it touches no document
public:
    Gk_ImportContext(VORNDocument* target, VORNDocument* source);    // defined with the body importer
    VORNDocument* targetDoc;
    VORNDocument* sourceDoc;
    VORNMorph3D   unitMorph;                                         // source lengths into target lengths
};

class Gk_Observer {                                                  // for hosts and tests; each does nothing by default
public:
    virtual ~Gk_Observer() = default;
    virtual void setMax(int total);
    virtual void setDone(int done);
    virtual void setOver();
    virtual void setEntityCallback(void* source, ENTITY* created);
};
class Gk_ObsWraper {                                                 // empty: every call is harmless
public:
    Gk_String name;
    std::shared_ptr<Gk_Observer> observer;
    void setMax(int total);                                          // also -1
    void setDone(int done);
    void setOver();
    void setEntityCallback(void* source, ENTITY* created);           // created may be null
};
struct Gk_ObserverUtil { static inline Gk_ObsWraper CoreTplgyBodyTransPhase; };          // direct copy of bodies

// Which kinds of bodies a conversion takes, and as what, for a pair of translators: the target's name first, either may
// be null. What SetAnswers gave for the pair counts; else the target's internal options; else the presets of Answers.
class Gk_ImportMachine {
public:
    static bool filterForTplgy(char const* target, char const* source);
    static bool adapterForTplgyToTrim(char const* target, char const* source);
    static bool filterForTrim(char const* target, char const* source);
    static bool filterForWire(char const* target, char const* source);
    static bool filterForPoint(char const* target, char const* source);
    static bool flagForTplgyToTrimStitch(char const* target, char const* source);
    static bool flagForTrimStitch(char const* target, char const* source);
    static Gk_ObsWraper fetchCallbackForEntity(char const* kind, char const* target, char const* source, bool create);

    struct Answers { bool tplgy = true, tplgyToTrim = false, trim = true, wire = true, point = true,
                          tplgyToTrimStitch = false, trimStitch = false; };
    static void SetAnswers(char const* target, char const* source, Answers const& answers);
    static void SetObserver(char const* kind, char const* target, char const* source, Gk_ObsWraper const& observer);
    static void Reset();                                             // forgets both tables
};

#pragma GCC visibility pop
