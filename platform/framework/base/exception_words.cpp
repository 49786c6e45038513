#include "platform/framework/base/exception_words.h"

#include <exception>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"

void framework_detail::warn_of_exception() {
    try {
        try {
            throw;
        } catch (std::exception const& error) {
            VORNWarningEvent::Fire("%s", error.what());
        } catch (...) {
            VORNWarningEvent::Fire("an error without words");
        }
    } catch (VORNStopException const&) {
        throw;
    } catch (...) { // a listener's own
    }
}
