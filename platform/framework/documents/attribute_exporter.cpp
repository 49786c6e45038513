/*
 * Frees an alias array made with new[] and resets the caller's pointer and count, so a repeated
 * call does nothing.
 */
#include "platform/framework/documents/attribute_exporter.h"

QEBIResult VORNAttributeExporter::ReleaseAlias(int& count, VORNString*& names) {
    delete[] names;
    names = nullptr;
    count = 0;
    return VORN_S_OK;
}
