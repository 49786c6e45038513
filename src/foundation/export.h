#pragma once

// Marks what the host and sibling libraries call. Everything else stays inside the library.
#define VORN_TOLM_EXPORT __attribute__((visibility("default")))

// ENTITY_CLASS for a class that sibling libraries use too: what it declares leaves the library.
#define EXPORTED_ENTITY_CLASS(NAME)                                            \
    ENTITY_CLASS(NAME);                                                        \
    extern VORN_TOLM_EXPORT int NAME##_TYPE;                                   \
    extern VORN_TOLM_EXPORT restore_def* NAME##_subclasses;                    \
    VORN_TOLM_EXPORT ENTITY* NAME##_restore_data();                            \
    VORN_TOLM_EXPORT int is_##NAME(ENTITY const* entity);                      \
    VORN_TOLM_EXPORT class_record const& record_of(NAME const*)
