#pragma once

#include <atomic>
#include <utility>

#include "platform/kernel/runtime/memory.h"

#pragma GCC visibility push(default)

namespace detail {
// What several share and the last one deletes. The maker has one use; whoever keeps the object adds one of its own.
class counted_object : public kernel_object {
public:
    virtual ~counted_object() = default;
    void add() const    { m_uses.fetch_add(1, std::memory_order_relaxed); }
    void remove() const { if (m_uses.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this; }
    bool shared() const { return m_uses.load(std::memory_order_acquire) > 1; }
protected:
    counted_object() = default;
    counted_object(counted_object const&) : kernel_object() {}            // with one use, its maker's
private:
    mutable std::atomic<int> m_uses{1};
};

// One use of such an object, or of none. A copy is a use of its own.
template<class T>
class use_of {
public:
    use_of() = default;
    explicit use_of(T* made) : m_object(made) {}                          // the maker's
    use_of(use_of const& other) : m_object(other.m_object) { if (m_object) m_object->add(); }
    ~use_of() { if (m_object) m_object->remove(); }
    use_of& operator=(use_of other) { std::swap(m_object, other.m_object); return *this; }
    static use_of another(T* object) { if (object) object->add(); return use_of(object); }
    T* get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object; }
    void unshare() { if (m_object && m_object->shared()) *this = use_of(m_object->copy()); }
private:
    T* m_object = nullptr;
};
}

#pragma GCC visibility pop
