#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/kind.h"

#pragma GCC visibility push(default)

// A line without ends, until it gets limits.
class straight : public detail::shape_kind<straight, curve, 1> {
public:
    QEBposition    root;
    QEBunit_vector direction;
    double         scale = 1.0;                        // point(t) = root + t * scale * direction
    straight();
    straight(QEBposition const& root, QEBunit_vector const& direction, double scale = 1.0);

    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr,
                  int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    curve& operator*=(QEBtransf const&) override;
    void store(field_sink&) const override;
protected:
    double nearest(QEBposition const&, optional_ref<double const> guess) const override;
    double arc(double low, double high) const override;
};
// ellipse(t) = centre + cos(t + offset) * M + sin(t + offset) * ratio * (normal x M), M being `major` without its part
// along the normal. A circle is a ratio of exactly 1.0. A zero major axis is legal: it is the line round a pole.
class ellipse : public detail::shape_kind<ellipse, curve, 2> {
public:
    QEBposition    centre;
    QEBunit_vector normal;
    QEBvector      major;                              // its length is the major radius
    double         ratio = 1.0;                        // radius along normal x major, over the major radius
    double         offset = 0.0;
    ellipse();
    ellipse(QEBposition const& centre, QEBunit_vector const& normal, QEBvector const& major,
            double ratio, double offset = 0.0);
    double GetMajorAxisLength() const;
    void axes(QEBvector& at_0, QEBvector& at_quarter) const;    // centre to the points at the angles 0 and 90 degrees

    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr,
                  int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    curve& operator*=(QEBtransf const&) override;
    void store(field_sink&) const override;
protected:
    QEBinterval whole_range() const override;
    double whole_period() const override;
    double nearest(QEBposition const&, optional_ref<double const> guess) const override;
    double arc(double low, double high) const override;
};
class degenerate_curve : public detail::shape_kind<degenerate_curve, curve, 0> {                // one point over [0, 1]; type 0
public:
    QEBposition point;
    explicit degenerate_curve(QEBposition const& = QEBposition());

    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr,
                  int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    curve& operator*=(QEBtransf const&) override;
    void store(field_sink&) const override;
protected:
    QEBinterval whole_range() const override;
    double nearest(QEBposition const&, optional_ref<double const> guess) const override;
};

#pragma GCC visibility pop
