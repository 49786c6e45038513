#pragma once

#include <string>

#pragma GCC visibility push(default)

namespace framework_detail {

// For handlers of any exception that end it. Only a VORNStopException leaves them.
void        warn_of_exception();                   // listeners hear its words
std::string words_of_exception();                  // for who has more to tell than these

}

#pragma GCC visibility pop
