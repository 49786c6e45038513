/*
 * Gives laws their run-time class numbers and default behaviour, and implements constant, vector
 * and surface laws. A law writes its value through `evaluate`, and `deriv` returns a new law for
 * the derivative. Surface laws of different orders work on the same surface data and differ only
 * in how often they were derived in u and v.
 */
#include "platform/kernel/geometry/law.h"

#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

int new_law_id() {
    // Atomic, so that threads asking for numbers at the same time get different ones; the first is
    // 1.
    static std::atomic<int> last{0};
    return ++last;
}

int law::id() {
    // Drawn once, at the first call, so the number depends on call order and may differ between
    // runs.
    static int const number = new_law_id();
    return number;
}
bool law::isa(int type) const { return type == id(); }
int law::date() const { return 0; }
// Identity only: two separate laws with equal values are not the same here.
bool law::same(law const* other) const { return this == other; }
char const* law::string() const { return ""; }
law* law::deep_copy() const {
    // No new object is made: the caller gets this one with a further use, which it has to give
    // back.
    add();
    return const_cast<law*>(this);
}
law* law::make_one(law_data*) const { return nullptr; }
bool law::constant() const { return false; }
bool law::linear() const { return constant(); }

unary_data_law::unary_data_law(law_data* data) : m_data(m_data.another(data)) {}
law_data* unary_data_law::data() const { return m_data.get(); }

constant_law::constant_law(double value) : m_value(value) {}
double constant_law::value() const { return m_value; }
// Zero for whichever variable is asked, hence the ignored argument.
law* constant_law::deriv(int) const { return new constant_law(0.0); }
void constant_law::evaluate(double const*, double* y) const { *y = m_value; }
char const* constant_law::class_name() { return "constant_law"; }
bool constant_law::constant() const { return true; }

vector_law::vector_law(QEBvector const& value) : m_value(value) {}
QEBvector const& vector_law::value() const { return m_value; }
law* vector_law::deriv(int) const { return new vector_law(QEBvector()); }
void vector_law::evaluate(double const*, double* y) const {
    for (int i = 0; i < 3; ++i) y[i] = m_value[i];
}
char const* vector_law::class_name() { return "vector_law"; }
bool vector_law::constant() const { return true; }

surface_law_data::surface_law_data(surface const& on, QEBinterval const& u, QEBinterval const& v)
    : m_surface(on.copy_surf()), m_u(u), m_v(v) {}
surface_law_data::~surface_law_data() = default;
surface const& surface_law_data::on() const { return *m_surface; }
QEBinterval const& surface_law_data::u_range() const { return m_u; }
QEBinterval const& surface_law_data::v_range() const { return m_v; }

surface_law::surface_law(surface_law_data* data) : surface_law(data, 0, 0) {}
surface_law::surface_law(surface_law_data* data, int u_order, int v_order)
    : law_kind(data), m_u_order(u_order), m_v_order(v_order) {}
surface const* surface_law::on() const {
    // A derivative gives null here, because its values are no longer points of the surface.
    return data() && m_u_order + m_v_order == 0 ? &static_cast<surface_law_data*>(data())->on() : nullptr;
}
char const* surface_law::class_name() { return "surface_law"; }

// Surfaces know two orders of derivatives.
law* surface_law::deriv(int which) const {
    // Variable 0 is u and 1 is v. At a total order of 2 there is nothing further to ask of the
    // surface, so the answer is null and callers must check for it.
    if (which < 0 || which > 1 || m_u_order + m_v_order > 1) return nullptr;
    return new surface_law(static_cast<surface_law_data*>(data()), m_u_order + (which == 0), m_v_order + (which == 1));
}

void surface_law::evaluate(double const* x, double* y) const {
    if (!data()) sys_error(qebtolm_api_errmod.message_code(0));
    QEBposition p;
    QEBvector first[2], second[3];
    int const order = m_u_order + m_v_order;
    // Derivative arrays are passed only as far as the order needs them, sparing the surface the
    // rest.
    static_cast<surface_law_data*>(data())->on().eval({x[0], x[1]}, p, order > 0 ? first : nullptr,
                                                      order > 1 ? second : nullptr);
    // The v order serves as the index: `first` holds u then v, `second` holds uu, uv, vv. Deriving
    // once each way gives orders 1 and 1, hence `second[1]`, the mixed one. A point becomes a
    // vector by subtracting the default position, so that all cases share one type.
    QEBvector const value = order == 0 ? p - QEBposition() : order == 1 ? first[m_v_order] : second[m_v_order];
    for (int i = 0; i < 3; ++i) y[i] = value[i];
}
