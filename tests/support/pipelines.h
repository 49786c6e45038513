/*
 * Pairs a short name with the option that asks for each repair pipeline, so one loop can go
 * through them all.
 */
#pragma once

#include "platform/connector/option_doc.h"

// The repair pipelines, by the source formats that they are made for.
struct Pipeline {
    char const*        name;
    // Refers to the pointer rather than copying it, so a value set after this table is built is
    // still seen.
    VORNOption* const& option;                                 // asks for it
};
inline Pipeline const pipelines[] = {
    {"ProE", Ko_OptionDoc::HealBodyPostProcessProE},   {"Lorn", Ko_OptionDoc::HealBodyPostProcessLorn},
    {"Pell", Ko_OptionDoc::HealBodyPostProcessPell},   {"Ug", Ko_OptionDoc::HealBodyPostProcessUg},
    {"Vda", Ko_OptionDoc::HealBodyPostProcessVda},     {"Ps", Ko_OptionDoc::HealBodyPostProcessPs},
    {"Step", Ko_OptionDoc::HealBodyPostProcessStep},   {"Iges", Ko_OptionDoc::HealBodyPostProcessIges},
    {"Ideas", Ko_OptionDoc::HealBodyPostProcessIdeas}, {"Inventor", Ko_OptionDoc::HealBodyPostProcessInventor},
    {"JT", Ko_OptionDoc::HealBodyPostProcessJT},
};
