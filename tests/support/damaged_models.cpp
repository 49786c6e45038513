/*
 * Tries a model reader with spoiled input: each round spoils one good text at a single place,
 * restores it and lets the caller's function loose on what comes out. There is one damager per
 * model, which keeps the good text and its own random numbers, and the rounds take the damagers in
 * turn. Whether a text is restored or refused, the count of living undoable objects must
 * afterwards be what it was before the first round.
 */
#include "tests/support/damaged_models.h"

#include <gtest/gtest.h>

#include <chrono>
#include <random>
#include <sstream>

#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// One thing wrong with a good text: what a bad disk, a careless hand or an attacker would do.
class damager {
public:
    explicit damager(std::string const& text) : m_text(text) {
        std::istringstream stream(text);
        for (std::string line; std::getline(stream, line);) m_lines.push_back(line);
    }

    // Starts from the good text again at each call, so damages do not add up. The text must not be
    // empty, as below() needs at least one value to choose from.
    std::string next() {
        std::string text = m_text;
        switch (below(6)) {
        case 0: return text.substr(0, below(text.size()));
        case 1: text[below(text.size())] = static_cast<char>(below(256)); return text;
        case 2: text[below(text.size())] = "0123456789#-@\":. \n"[below(18)]; return text;
        case 3: return with_line([&](std::string const& line) { return line + "\n" + line; });
        case 4: return with_line([&](std::string const&) { return m_lines[below(m_lines.size())]; });
        default: return with_line([&](std::string const& line) { return with_item(line); });
        }
    }

private:
    std::size_t below(std::size_t end) { return std::uniform_int_distribution<std::size_t>(0, end - 1)(m_random); }

    template <class Change>
    std::string with_line(Change change) {
        std::size_t const at = below(m_lines.size());
        std::string text;
        for (std::size_t i = 0; i < m_lines.size(); ++i) text += (i == at ? change(m_lines[i]) : m_lines[i]) + "\n";
        return text;
    }

    std::string with_item(std::string const& line) {
        static char const* const items[] = {"",           "-1",    "0",   "1",   "2",    "3", "99",
                                            "2147483647", "1e308", "nan", "inf", "\"\"", "#-"};
        std::istringstream stream(line);
        std::vector<std::string> parts;
        for (std::string part; stream >> part;) parts.push_back(part);
        if (parts.empty()) return line;
        std::size_t const at = below(parts.size());
        parts[at] = below(2) ? items[below(std::size(items))] : "#" + std::to_string(below(m_lines.size()));
        std::string text;
        for (std::string const& part : parts) text += part + " ";
        return text;
    }

    std::string const m_text;
    std::vector<std::string> m_lines;
    // The fixed seed repeats the same damages in the next run, so a failure can be met again.
    std::mt19937 m_random{20};
};

} // namespace

void try_damaged_models(std::vector<std::string> const& models, std::function<void(ENTITY_LIST const&)> const& use) {
    auto const end = std::chrono::steady_clock::now() + std::chrono::seconds(15);
    std::vector<damager> damagers(models.begin(), models.end());
    long const living = undoable::living();
    int restored = 0, refused = 0;
    for (int i = 0; i < 6000 && std::chrono::steady_clock::now() < end; ++i) {
        std::string const text = damagers[i % damagers.size()].next();
        {
            // This scope must end before the living objects are counted: the block takes along
            // what was restored and what `use` made of it, and only then can the count be
            // compared.
            outcome const undone(1);
            detail::block_frame const block(undone, block_kind::plain, detail::left_overs::deleted);
            ENTITY_LIST entities;
            if (restore_model_text(text, entities).ok()) {
                ++restored;
                use(entities);
            } else {
                ++refused;
                EXPECT_EQ(entities.count(), 0);
            }
        }
        ASSERT_EQ(undoable::living(), living) << text;
    }
    // Both ways must have been taken often enough, or the loop has shown little about one of them.
    EXPECT_GT(restored, 100);
    EXPECT_GT(refused, 100);
}
