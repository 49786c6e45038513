#pragma once

#include "platform/framework/base/events.h"

// Announces a step while it lives: the task's start event now, its end event when the scope is left.
//
// The end always reports success, whatever the step achieved. A step left by an exception reports no end.
//
//     Ko_TaskScope const task("TrimFaces");                   // "TrimFacesStart" ... "TrimFacesEnd"
class Ko_TaskScope {
public:
    explicit Ko_TaskScope(char const* task);
    Ko_TaskScope(char const* startMarker, char const* endMarker, char const* task = nullptr);    // null: named by its markers
    ~Ko_TaskScope() noexcept(false);                           // a listener may throw
    Ko_TaskScope(Ko_TaskScope const&) = delete;
    Ko_TaskScope& operator=(Ko_TaskScope const&) = delete;
private:
    char const* task_;
    char const* endMarker_;                                    // null: the task's name and "End"
    int         exceptions_;                                   // in flight at the start
};

// A stage of the conversion: fired open now, and finished when the scope is left other than by an exception.
class Ko_StageScope {
public:
    Ko_StageScope(char const* name, int count, double weight, bool flag);
    ~Ko_StageScope() noexcept(false);
    Ko_StageScope(Ko_StageScope const&) = delete;
    Ko_StageScope& operator=(Ko_StageScope const&) = delete;
private:
    VORNConversionStageEvent event_;
    int                      exceptions_;
};
