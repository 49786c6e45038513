#pragma once

#pragma GCC visibility push(default)

struct message_list { char const* name; char const* text; };   // an array ends with {nullptr, nullptr}

// A list of messages with a thousand error numbers of its own. message_code(i) is the number of the i-th message.
//
//     static message_list const texts[] = {{"NO_FACE", "the body has no face"}, {nullptr, nullptr}};
//     static message_module errors("my_module", texts);
//     ... sys_error(errors.message_code(0));
//
// Modules are numbered as they register, so only the kernel's own numbers below are the same in every process.
class message_module {
public:
    message_module(char const* module_name, message_list const* list);            // registers itself
    explicit constexpr message_module(int number) : m_first(1000 * number) {}     // the kernel's own only
    ~message_module();                                                            // unregisters
    message_module(message_module const&) = delete;
    message_module& operator=(message_module const&) = delete;

    int message_code(int index) const { return m_first + index; }

private:
    int m_first;
};

extern message_module qebtolm_api_errmod;        // 1000: 0 general API failure
extern message_module qebtolm_mmgr_errmod;       // 2000: 8 allocation failed
extern message_module qebtolm_insanity_errmod;   // 3000: what checks find in a model
extern message_module qebtolm_splsur_errmod;     // 4000: 10 illegal offset surface
extern message_module qebtolm_lists_errmod;      // 5000: 0 debug map out of step

char const* message_name(int error_number);      // "" when no module knows the number
char const* message_text(int error_number);

#pragma GCC visibility pop
