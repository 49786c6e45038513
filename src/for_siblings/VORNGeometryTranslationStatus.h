#pragma once

#include "foundation/export.h"

// For sibling libraries: what translating a curve or surface did to it, besides moving it over.
class VORN_TOLM_EXPORT VORNGeometryTranslationStatus {
public:
    void SetTypeChangeFlag(bool changed) { typeChangeFlag = changed; }
    void SetParameterizationChangeFlag(bool changed) { parameterizationChangeFlag = changed; }
    bool TypeChanged() { return typeChangeFlag; }
    bool ParameterizationChanged() { return parameterizationChangeFlag; }

private:
    bool typeChangeFlag             = false;
    bool parameterizationChangeFlag = false;
};
