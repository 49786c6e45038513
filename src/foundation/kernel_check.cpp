#include "foundation/kernel_check.h"

#include "platform/framework/base/errors.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

void ko_report_assertion(char const* source, int line) {
    Gk_ErrMgr::checkAbort();
    Gk_ErrMgr::doAssert(source, line);
}

bool ko_check_outcome(outcome const& result, char const* source, int line) {
    Gk_ErrMgr::checkAbort();
    if (result.ok()) return true;
    Gk_ErrMgr::doAssert(source, line);
    return false;
}

void ko_pass_on_lack_of_memory(outcome const& result) {
    if (result.error_number() == qebtolm_mmgr_errmod.message_code(8)) throw VORNAllocException();
}
