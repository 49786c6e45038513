/*
 * Folds the results of successive steps into one.
 */
#include "platform/framework/base/result.h"

QEBIResult& QEBIResult::operator&=(QEBIResult const& next) {
    // A remark is not taken over: 0 combined with 1 stays 0.
    if (IsSuccess() && !next.IsSuccess()) code_ = next.code_;
    return *this;
}
