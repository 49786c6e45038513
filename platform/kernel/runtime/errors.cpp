/*
 * Raises failures as exceptions and keeps a bounded record of failed outcomes, shared by all
 * threads. An exception carries a whole outcome, so whoever catches it gets both the number and
 * the info back. Each access to the record's contents holds its mutex.
 */
#include "platform/kernel/runtime/errors.h"

#include <deque>
#include <mutex>

#include "platform/kernel/runtime/messages.h"

outcome::outcome(int error_number, error_info_ptr info) : m_error_number(error_number), m_info(std::move(info)) {}

tolm_exception::tolm_exception(outcome result) : m_result(std::move(result)) {}
outcome const& tolm_exception::result() const { return m_result; }
int tolm_exception::error_number() const { return m_result.error_number(); }
char const* tolm_exception::what() const noexcept { return message_text(m_result.error_number()); }

void sys_error(int error_number, error_info_ptr info) { throw tolm_exception(outcome(error_number, std::move(info))); }

void check_outcome(outcome const& result) {
    if (!result.ok()) sys_error(result.error_number(), result.info());
}

namespace {

constexpr std::size_t most_problems = 100;

struct problem_file {
    std::mutex mutex;
    std::deque<problems_list_prop::problem> problems;
};

problem_file& filed() {
    // Made on first use, so it is ready even when a static initialiser elsewhere files a problem.
    static problem_file file;
    return file;
}

} // namespace

void problems_list_prop::process_result(outcome const& result, int kind, int) {
    if (result.ok()) return;
    std::lock_guard const lock(filed().mutex);
    // Room is made before the new entry goes in: with 100 filed, the oldest leaves and the count
    // ends at 100 again.
    if (filed().problems.size() == most_problems) filed().problems.pop_front();
    filed().problems.push_back({result, kind, std::this_thread::get_id()});
}

std::vector<problems_list_prop::problem> problems_list_prop::problems() {
    std::lock_guard const lock(filed().mutex);
    return {filed().problems.begin(), filed().problems.end()};
}

void problems_list_prop::clear() {
    std::lock_guard const lock(filed().mutex);
    filed().problems.clear();
}
