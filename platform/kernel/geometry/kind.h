#pragma once

#include <utility>

#pragma GCC visibility push(default)

namespace detail {
// What each kind of curve or surface says of itself alone: its number and a copy.
template <class Self, class Shape, int number>
class shape_kind : public Shape {
public:
    using Shape::Shape;
    int type() const override { return number; }
protected:
    Shape* clone() const override { return new Self(static_cast<Self const&>(*this)); }
};

// The same of the definitions that free-form shapes share. A kind may stand on another one.
template <class Self, class Parent, int number>
class definition_kind : public Parent {
public:
    using Parent::Parent;
    static int id() { return number; }
    int type() const override { return number; }
    auto copy() const -> decltype(std::declval<Parent const&>().copy()) override { return new Self(static_cast<Self const&>(*this)); }
};
}

#pragma GCC visibility pop
