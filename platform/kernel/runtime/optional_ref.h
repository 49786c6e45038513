#pragma once

#include <memory>
#include <utility>

#pragma GCC visibility push(default)

// A reference argument that may be left out: callers write the object or NULL_REF. An optional_ref<T const> also takes a
// temporary, so it lives as long as the call and is never stored.
struct null_ref { explicit null_ref() = default; };
inline constexpr null_ref NULL_REF{};

template<class T>
class optional_ref {
public:
    constexpr optional_ref(null_ref) noexcept {}
    constexpr optional_ref(T& object) noexcept : m_object(std::addressof(object)) {}

    constexpr explicit operator bool() const noexcept { return m_object != nullptr; }
    constexpr T& operator*() const noexcept { return *m_object; }
    constexpr T* operator->() const noexcept { return m_object; }
    constexpr T* get() const noexcept { return m_object; }

    template<class V>                              // an optional result, written when it is wanted
    constexpr void set(V&& value) const { if (m_object) *m_object = std::forward<V>(value); }

private:
    T* m_object = nullptr;
};

#pragma GCC visibility pop
