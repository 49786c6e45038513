#pragma once

#include <string>

#include "platform/framework/documents/import_machine.h"

#include "tests/support/scripted_body.h"

// A scripted body that watches a phase of its own import, and notes between the counts when it may forget a face.
//
//     Ko_OptionDoc::ImportSurfacePhase = {"faces", watched};  // then log is "of 2: release 1 release 2 over"
struct WatchedBody : ScriptedBody, Gk_Observer {
    QEBIResult ReleaseGeometryOfTopology(Id const&, int kind) override {
        if (kind == 4) log += "release ";
        return VORN_S_OK;
    }
    void setMax(int total) override { log += "of " + std::to_string(total) + ": "; }
    void setDone(int done) override { log += std::to_string(done) + " "; }
    void setOver() override { log += "over"; }

    std::string log;
};
