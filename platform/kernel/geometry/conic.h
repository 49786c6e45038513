#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/geometry/curve.h"

#pragma GCC visibility push(default)

class straight : public curve {
public:
    QEBposition    root;
    QEBunit_vector direction;
    double         scale = 1.0;                        // point(t) = root + t * scale * direction
    straight();
    straight(QEBposition const& root, QEBunit_vector const& direction, double scale = 1.0);

    int type() const override;
    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr, int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    curve& operator*=(QEBtransf const&) override;
    void store(field_sink&) const override;
    curve* clone() const override;
};
class ellipse : public curve {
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

    int type() const override;
    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr, int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    curve& operator*=(QEBtransf const&) override;
    void store(field_sink&) const override;
    curve* clone() const override;
};
class degenerate_curve : public curve {                // one point over [0, 1]; type 0
public:
    QEBposition point;
    explicit degenerate_curve(QEBposition const& = QEBposition());

    int type() const override;
    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr, int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    curve& operator*=(QEBtransf const&) override;
    void store(field_sink&) const override;
    curve* clone() const override;
};

#pragma GCC visibility pop
