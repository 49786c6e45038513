/*
 * Living limits of a thread form a chain from the innermost outwards, so one search is charged to
 * all of them.
 */
#include "platform/kernel/bspline/search_limit.h"

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

namespace {

thread_local detail::search_limit* innermost = nullptr;

}

detail::search_limit::search_limit(int most) : m_left(most), m_outer(innermost) { innermost = this; }
detail::search_limit::~search_limit() { innermost = m_outer; }

void detail::search_limit::count() {
    for (search_limit* each = innermost; each; each = each->m_outer) {
        // Tested before counting down: a limit of 2 lets two searches pass.
        if (each->m_left == 0) sys_error(qebtolm_api_errmod.message_code(0));
        --each->m_left;
    }
}
