/*
 * Turns the exception being handled into text or a warning, by throwing it again and sorting it by
 * type.
 */
#include "platform/framework/base/exception_words.h"

#include <exception>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"

std::string framework_detail::words_of_exception() {
    try {
        // Needs a current exception; outside a handler this ends the program.
        throw;
    } catch (VORNStopException const&) {
        // A VORNStopException is a std::exception too, so it must be caught first.
        throw;
    } catch (std::exception const& error) {
        return error.what();
    } catch (...) {
        return "an error without words";
    }
}

void framework_detail::warn_of_exception() {
    try {
        VORNWarningEvent::Fire("%s", words_of_exception().c_str());
    } catch (VORNStopException const&) {
        throw;
    } catch (...) { // a listener's own
    }
}
