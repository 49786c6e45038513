/*
 * Turns error numbers into names and texts. A number is 1000 times its module plus an index into
 * that module's list. Modules 1 to 5 have constant lists built here, while others get their number
 * from a locked registry when they are constructed and leave it when destroyed. Lookups split the
 * number, find the list and walk it to the index.
 */
#include "platform/kernel/runtime/messages.h"

#include <array>
#include <map>
#include <mutex>

namespace {

// A module's list is indexed by message number, so the numbers in between have empty texts.
struct numbered_message {
    int index;
    message_list message;
};

// The array has one entry more than the numbers 0 to Last need. That entry keeps its null name
// from list{} and ends the list: spread<8> gives ten entries, 0 to 7 empty, 8 with its message and
// 9 as the end.
template <std::size_t Last, std::size_t Count>
constexpr std::array<message_list, Last + 2> spread(numbered_message const (&messages)[Count]) {
    std::array<message_list, Last + 2> list{};
    for (std::size_t i = 0; i <= Last; ++i) list[i] = {"", ""};
    for (numbered_message const& each : messages) list[each.index] = each.message;
    return list;
}

constexpr auto api_messages = spread<0>({{0, {"API_FAILURE", "the operation failed"}}});
constexpr auto mmgr_messages = spread<8>({{8, {"NO_MEMORY", "no memory left"}}});
constexpr auto insanity_messages = spread<147>({
    {1, {"BAD_NEIGHBOUR", "coedge and its neighbour do not name each other"}},
    {2, {"BAD_PARTNER", "partners do not form a ring"}},
    {3, {"BAD_OWNER", "entity does not name its owner"}},
    {4, {"MISSING_PART", "edge or vertex is missing"}},
    {5, {"CLOSED_LINE", "straight edge begins and ends at one vertex"}},
    {6, {"MISSING_PCURVE", "coedge on a spline surface has no parameter curve"}},
    {7, {"PCURVE_OFF_EDGE", "parameter curve does not run along its edge"}},
    {8, {"NO_AREA", "face has no area"}},
    {27, {"END_TOLERANCE_TOO_SMALL", "end vertex lies off the coedge by more than its tolerance"}},
    {38, {"EDGE_OFF_SURFACE", "edge does not lie on the surface of its face"}},
    {41, {"START_TOLERANCE_TOO_SMALL", "start vertex lies off the coedge by more than its tolerance"}},
    {74, {"END_OFF_COEDGE", "end vertex does not lie on the coedge"}},
    {107, {"NULL_EDGE_AT_APEX", "edge without length at the apex of a cone"}},
    {147, {"START_OFF_COEDGE", "start vertex does not lie on the coedge"}},
});
constexpr auto splsur_messages = spread<10>({{10, {"ILLEGAL_OFFSET", "illegal offset surface"}}});
constexpr auto lists_messages = spread<0>({{0, {"LISTS_OUT_OF_STEP", "the lists of the debug map are out of step"}}});

constexpr int first_registered = 10; // the kernel's own modules lie below

struct registry {
    std::mutex mutex;
    int next = first_registered;
    std::map<int, message_list const*> lists; // by the module's number
};

// Never destroyed: modules unregister as late as at the unloading of their library.
registry& registered() {
    static registry& modules = *new registry;
    return modules;
}

// The first module to register gets 10, so its errors begin at 10000. Only the pointer is kept:
// the list must live as long as its module.
int register_list(message_list const* list) {
    registry& modules = registered();
    std::lock_guard const lock(modules.mutex);
    modules.lists[modules.next] = list;
    return 1000 * modules.next++;
}

message_list const* list_of(int module) {
    // The fixed modules are answered without the lock or the registry.
    switch (module) {
    case 1: return api_messages.data();
    case 2: return mmgr_messages.data();
    case 3: return insanity_messages.data();
    case 4: return splsur_messages.data();
    case 5: return lists_messages.data();
    }
    registry& modules = registered();
    std::lock_guard const lock(modules.mutex);
    auto const found = modules.lists.find(module);
    return found == modules.lists.end() ? nullptr : found->second;
}

// For 3027 this takes module 3 and index 27, which is END_TOLERANCE_TOO_SMALL. The walk stops at
// the null name, so an index past the end gives empty strings, as an unknown module does.
message_list find_message(int error_number) {
    if (error_number < 0) return {"", ""};
    message_list const* message = list_of(error_number / 1000);
    if (!message) return {"", ""};
    for (int index = error_number % 1000; message->name; ++message, --index)
        if (index == 0) return *message;
    return {"", ""};
}

} // namespace

// These numbers must agree with the cases in list_of. Being constinit, they are ready before any
// dynamic initialiser runs.
constinit message_module qebtolm_api_errmod(1);
constinit message_module qebtolm_mmgr_errmod(2);
constinit message_module qebtolm_insanity_errmod(3);
constinit message_module qebtolm_splsur_errmod(4);
constinit message_module qebtolm_lists_errmod(5);

message_module::message_module(char const*, message_list const* list) : m_first(register_list(list)) {}

message_module::~message_module() {
    // The fixed modules were never registered, and their numbers, 1000 to 5000, lie below the
    // limit of 10000.
    if (m_first < 1000 * first_registered) return;
    registry& modules = registered();
    std::lock_guard const lock(modules.mutex);
    // The number is not given out again, since next only grows.
    modules.lists.erase(m_first / 1000);
}

char const* message_name(int error_number) { return find_message(error_number).name; }
char const* message_text(int error_number) { return find_message(error_number).text; }
