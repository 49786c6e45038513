/*
 * Prints a line if the option asks for it; percent signs in it stay plain text.
 */
#include "foundation/debug_dumps.h"

#include "foundation/options.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/runtime/printing.h"

void ko_debug_print(char const* line) {
    if (optionValue(Ko_OptionDoc::EnableDebugPrintfs)) tolm_printf("%s\n", line);
}
