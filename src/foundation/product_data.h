#pragma once

#include "platform/framework/base/result.h"

#include "foundation/export.h"

class ENTITY_LIST;
class VORNString;

// What the host is told at the end of an import: the native entities, three texts of the caller's choice
// (null for an empty one) and a flag. The texts live for the length of the call.
using VORNTolmProductDataCallback = void (*)(ENTITY_LIST*, char const*, char const*, char const*, bool);

// Set by the host before any conversion; null: nobody is told. No lock guards it.
extern VORN_TOLM_EXPORT VORNTolmProductDataCallback VORNTolmProductDataCallback_fct;

// Both always answer 0.
VORN_TOLM_EXPORT QEBIResult VORNTolmSetProductDataCallback(VORNTolmProductDataCallback callback);
VORN_TOLM_EXPORT QEBIResult VORNTolmProductDataCallbackWrapper(ENTITY_LIST* entities, VORNString& first, VORNString& second,
                                                               VORNString& third, bool flag);
