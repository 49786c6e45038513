#pragma once

#pragma GCC visibility push(default)

namespace framework_detail {

// For handlers of any exception that end it: listeners hear its words, as a warning. Only a VORNStopException leaves this.
void warn_of_exception();

}

#pragma GCC visibility pop
