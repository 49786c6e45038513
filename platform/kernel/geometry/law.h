#pragma once

#include <memory>

#include "platform/kernel/runtime/counted.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"

#pragma GCC visibility push(default)

class surface;

// Laws are functions of a few numbers that shapes are built on. Laws and their data are counted: the maker has one use
// and gives it back with `remove`; whoever keeps one adds a use of its own.

int new_law_id();                                      // a fresh number
class law_data : public detail::counted_object {};
class law : public detail::counted_object {
public:
    law() = default;
    virtual law*  deriv(int which) const = 0;          // new, or null; callers override it
    virtual void  evaluate(double const* x, double* y) const = 0;
    virtual bool  isa(int type) const;
    virtual int   type() const = 0;
    virtual char const* class_name() = 0;
    virtual int   return_dim() const = 0;
    virtual int   take_dim() const = 0;
    virtual int   date() const;
    virtual bool  same(law const*) const;              // default: the same object
    virtual char const* string() const;                // default: ""
    virtual law*  deep_copy() const;                   // default: this, one use more
    virtual law*  make_one(law_data* data) const;      // default: null
    virtual bool  constant() const;                    // default: false
    virtual bool  linear() const;                      // default: constant()
    static int    id();
    law(law const&) = delete;
    law& operator=(law const&) = delete;
};
class unary_data_law : public law {                    // callers derive from it
public:
    explicit unary_data_law(law_data* data = nullptr);
    law_data* data() const;
private:
    detail::use_of<law_data> m_data;
};
// What each kind of law says of itself alone.
template <class Self, class Parent, int returned, int taken>
class law_kind : public Parent {
public:
    using Parent::Parent;
    static int id()
    {
        static int const number = new_law_id();
        return number;
    }
    int  type() const override        { return id(); }
    int  return_dim() const override  { return returned; }
    int  take_dim() const override    { return taken; }
    bool isa(int type) const override { return type == id() || law::isa(type); }
};
class constant_law : public law_kind<constant_law, law, 1, 0> {
public:
    explicit constant_law(double);
    double value() const;

    law* deriv(int which) const override;
    void evaluate(double const* x, double* y) const override;
    char const* class_name() override;
    bool constant() const override;
private:
    double m_value;
};
class vector_law : public law_kind<vector_law, law, 3, 0> {
public:
    explicit vector_law(QEBvector const&);             // a unit vector too
    QEBvector const& value() const;

    law* deriv(int which) const override;
    void evaluate(double const* x, double* y) const override;
    char const* class_name() override;
    bool constant() const override;
private:
    QEBvector m_value;
};
class surface_law_data : public law_data {
public:
    surface_law_data(surface const&, QEBinterval const& u, QEBinterval const& v);   // copies the surface
    ~surface_law_data() override;
    surface const&     on() const;
    QEBinterval const& u_range() const;
    QEBinterval const& v_range() const;
private:
    std::unique_ptr<surface> m_surface;
    QEBinterval m_u, m_v;
};
class surface_law : public law_kind<surface_law, unary_data_law, 3, 2> {   // (u, v) -> point; deriv gives partial derivatives
public:
    explicit surface_law(surface_law_data*);
    surface const* on() const;                         // whose points it gives; null for a derivative

    law* deriv(int which) const override;
    void evaluate(double const* x, double* y) const override;
    char const* class_name() override;
private:
    surface_law(surface_law_data*, int u_order, int v_order);
    int m_u_order = 0, m_v_order = 0;
};

#pragma GCC visibility pop
