/*
 * Checks the two ways in which the base layer keeps objects: an untyped array block and counted
 * handles. The array goes through the same random inserts and removals as a std::vector and must
 * end up equal to it. The handles are judged by a counter that each destroyed object raises.
 */
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "platform/framework/base/arrays.h"
#include "platform/framework/base/reference.h"

namespace {

// The least that a typed array does on top of the untyped block.
template <class T>
class TypedArray {
public:
    TypedArray() : block_(vornArrayAllocate(0, sizeof(T), vornElementOps<T>())) {}
    TypedArray(TypedArray const& other) : block_(vornArrayCopy(other.block_)) {}
    // The elements go first, while the block still holds them and their count.
    ~TypedArray() {
        for (int i = 0; i < vornArrayCount(block_); ++i) (*this)[i].~T();
        vornArrayFree(block_);
    }
    T& operator[](int i) { return static_cast<T*>(block_->data)[i]; }
    void insert(int i, T const& value) {
        vornArrayInsertAt(block_, i, &value);
        // With element operations the new slot is filled by a copy constructed here. Without them
        // the value has to come in through the pointer handed over above.
        if (block_->ops) new (&(*this)[i]) T(value);
    }
    void remove(int i) {
        (*this)[i].~T();
        vornArrayRemoveAt(block_, i);
    }
    std::vector<T> values() const {
        T const* const data = static_cast<T const*>(block_->data);
        return {data, data + block_->count};
    }

private:
    VORNArrayHeader* block_;
};

template <class T, class MakeValue>
void compareWithVector(MakeValue const& makeValue) {
    // The fixed seed repeats the same 500 steps on every run.
    std::mt19937 random(3);
    TypedArray<T> array;
    std::vector<T> expected;
    for (int step = 0; step < 500; ++step) {
        int const size = static_cast<int>(expected.size());
        if (size > 0 && random() % 3 == 0) {
            int const at = random() % size;
            array.remove(at);
            expected.erase(expected.begin() + at);
        } else {
            // The place may equal the size, so values are appended as well as put in between.
            int const at = random() % (size + 1);
            T const value = makeValue(step);
            array.insert(at, value);
            expected.insert(expected.begin() + at, value);
        }
    }
    // The copy is taken before the removal, so one that shared its elements with the original
    // would differ from the vector.
    TypedArray<T> copy(array);
    array.remove(0);
    EXPECT_EQ(copy.values(), expected);
}

struct Counted : VORNReferenceCount {
    explicit Counted(int& deaths) : deaths(deaths) {}
    ~Counted() override { ++deaths; }
    int& deaths;
};
struct Plain {
    virtual ~Plain() = default;
    int number = 5;
};
struct SecondBase : Plain, Counted {
    using Counted::Counted;
};

} // namespace

TEST(Arrays, KeepPlainAndOwningElements) {
    compareWithVector<double>([](int i) { return i * 0.5; });
    // Short texts point into themselves, long ones own memory: moved as bytes, both break.
    compareWithVector<std::string>([](int i) { return std::string(i % 40, 'x') + std::to_string(i); });
}

TEST(References, ReleaseEachObjectOnceWithItsLastHandle) {
    int deaths = 0;
    {
        // The move hands a's share to c, so two handles are left and not three.
        VORNHandleOf<SecondBase> a(new SecondBase(deaths)), b = a, c(std::move(a));
        EXPECT_FALSE(a.IsValid());
        EXPECT_EQ(c->number, 5); // the way back from the second base
        EXPECT_EQ(b->GetReferenceCount(), 2);
        // The reference makes c its own source. Neither assignment may drop the last count or
        // leave c empty.
        auto& self = c;
        c = self;
        c = std::move(self);
        b = VORNHandleOf<SecondBase>();
        EXPECT_EQ(deaths, 0);
        EXPECT_EQ(c->GetReferenceCount(), 1);
        c = new SecondBase(deaths);
        EXPECT_EQ(deaths, 1);
    }
    EXPECT_EQ(deaths, 2);
}
