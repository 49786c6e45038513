/*
 * Keeps the body's tag for the repairs, after checking for an abort; null is reported.
 */
#include "PrivateInterfaces/ko_edgeutl.h"

#include "foundation/kernel_check.h"
#include "platform/framework/base/errors.h"

Ko_PostProcessUtil::Ko_PostProcessUtil(Ko_BodyTag* body) : body_(body) {
    Gk_ErrMgr::checkAbort();
    if (!body) Gk_ErrMgr::doAssert("ko_edgeutl", __LINE__);
}
