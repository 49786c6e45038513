#pragma once

#pragma GCC visibility push(default)

namespace detail {
// How often points may be sought all over B-spline surfaces while it lives, on its thread. The next search raises an error.
//
// What follows a curve finds each foot beside the last one. Where numbers of a surface are a million times too large,
// nearly every foot is sought all over it, and there is no end to it.
//
//     search_limit const patience(3000);
//     api_block([&] { found = d3_sf_sf_int(...); });
class search_limit {
public:
    explicit search_limit(int most);
    ~search_limit();
    search_limit(search_limit const&) = delete;
    search_limit& operator=(search_limit const&) = delete;

    int left() const { return m_left; }
    static void count();                  // one search more, for each limit that lives

private:
    int m_left;
    search_limit* m_outer;
};
}

#pragma GCC visibility pop
