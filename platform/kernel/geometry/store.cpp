/*
 * Turns curves, surfaces and parameter curves into a flat row of ints and doubles, and builds them
 * again from such a row. A shape writes its kind first, and load_curve and load_surface switch on
 * that kind; spline surfaces go on to load_definition, whose loaders call the same two functions
 * again for the shapes inside. Apart from kinds, counts and flags nothing marks a field, so both
 * sides must agree on order: a change to a store needs the same change in its load. Loaders keep
 * what is half built in smart pointers and release it to the caller only once the whole record is
 * read.
 */
#include "platform/kernel/geometry/store.h"

#include <cmath>
#include <functional>
#include <memory>
#include <tuple>
#include <vector>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

// Writing and reading stand side by side: each shape is its kind, then its fields in the order of their declaration,
// limits last. What is read comes from files, so every count, kind and number is checked before it is used.

namespace {
// Being noreturn, it may stand at the end of a function with a result, as in constant and
// load_definition, and code after a check may rely on that check.
[[noreturn]] void bad_data() { sys_error(qebtolm_api_errmod.message_code(0)); }

// Stands where a kind, a degree or a law's dimension would be, and means that nothing is there.
// Valid values of those must never be -1, or a reader would stop after one number and take the
// next field for something else.
constexpr int none = -1;

// Shapes hold shapes. A file that nests them without end would eat the stack.
class nesting {
public:
    // One object lives in each running load_curve and load_surface, so the two share one count: 64
    // levels pass and the 65th raises. The test comes before the increment because a constructor
    // that raises gets no destructor call, and the count would stay one too high.
    nesting() {
        if (s_depth >= 64) bad_data();
        ++s_depth;
    }
    ~nesting() { --s_depth; }

private:
    // Per thread, since each thread has its own stack to fill and loads on other threads must not
    // count here.
    static thread_local int s_depth;
};
thread_local int nesting::s_depth = 0;

void put(field_sink& sink, int value) { sink.put(value); }
void put(field_sink& sink, double value) { sink.put(value); }
void put(field_sink& sink, QEBvector const& v) {
    for (int i = 0; i < 3; ++i) sink.put(v[i]);
}
// Taking away the origin gives the same coordinates as a vector, and keeps a -0.0 as it is.
void put(field_sink& sink, QEBposition const& p) { put(sink, p - QEBposition()); }
// The type goes first and both ends follow whatever the type is, so the record is three numbers
// long even for an interval with an open end.
void put(field_sink& sink, QEBinterval const& i) {
    sink.put(i.type());
    sink.put(i.low());
    sink.put(i.high());
}
// Thirteen doubles: nine of the matrix row by row, three of the translation, then the scaling.
void put(field_sink& sink, QEBtransf const& t) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) sink.put(t.affine()[i][j]);
    put(sink, t.translation());
    sink.put(t.scaling());
}

// Doubles that the functions here read themselves come through this check, so the code further on
// may calculate with them without testing each again.
double number(field_source& source) {
    double const value = source.get_double();
    if (!detail::is_measure(value)) bad_data();
    return value;
}
QEBvector vector(field_source& source) {
    // Declarators run in order and a braced list is evaluated from left to right, so x, y and z
    // come off the source as they were written. As arguments of an ordinary call they could be
    // read in another order.
    double const x = number(source), y = number(source);
    return {x, y, number(source)};
}
QEBposition position(field_source& source) {
    QEBvector const v = vector(source);
    return {v.x, v.y, v.z}; // a sum would turn -0.0 into 0.0
}
// Lets a zero vector through, since some fields may hold one. Where a direction is indispensable,
// axis or read_surface makes the test.
QEBunit_vector direction(field_source& source) { return normalise(vector(source)); }
QEBunit_vector axis(field_source& source) { // without one, points have no parameters on a surface
    QEBunit_vector const found = direction(source);
    if (found.is_zero(0.0)) bad_data();
    return found;
}
// The type is stored first but is the last argument of the constructor, so it has to be read into
// a variable beforehand. The range test relies on unset being the lowest and boundless the highest
// of the types.
QEBinterval interval(field_source& source) {
    int const type = source.get_int();
    double const low = number(source);
    if (type < QEBinterval::unset || type > QEBinterval::boundless) bad_data();
    return {low, number(source), type};
}
QEBtransf transform(field_source& source) {
    QEBmatrix affine;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) affine[i][j] = number(source);
    QEBvector const translation = vector(source);
    return {affine, translation, number(source), 0, 0, 0};
}

// Grows with what is really there: a count that lies ends at the end of the data, not in a huge allocation.
template <class Read>
auto values(int count, Read read) {
    std::vector<decltype(read())> result;
    // Zero is allowed and gives an empty vector, which is how weights that were not stored come
    // out.
    if (count < 0) bad_data();
    for (int i = 0; i < count; ++i) result.push_back(read());
    return result;
}

// Writes no count of its own. The reader has to work it out from fields that came earlier.
void put_numbers(field_sink& sink, int count, double const* numbers) {
    for (int i = 0; i < count; ++i) sink.put(numbers[i]);
}
// A flag of 1 or 0 goes first and tells the reader whether weights follow. Points and weights are
// two separate runs, not point and weight in turn.
void put_poles(field_sink& sink, int count, QEBposition const* points, double const* weights) {
    sink.put(weights ? 1 : 0);
    for (int i = 0; i < count; ++i) put(sink, points[i]);
    if (weights) put_numbers(sink, count, weights);
}

// The record of a plane and of a space curve is the same; forms are flags that callers set, so they are set again.
struct curve_arrays {
    // Receives the arrays that the library's to_array functions hand out and owns them from then
    // on. It must not be copied: the copy would hold the same pointers and discard them a second
    // time.
    int degree = 0, rational = 0, count = 0, knot_count = 0;
    QEBposition* points = nullptr;
    double *weights = nullptr, *knots = nullptr;
    // Runs also when the sink throws half way through a record, so the arrays are released on that
    // path too.
    ~curve_arrays() {
        tolm_discard(points);
        tolm_discard(weights);
        tolm_discard(knots);
    }
};

// Works for space and plane curves alike, with to_array as the only difference. A null curve, or
// one without data, becomes a lone -1 in the place of the degree, which bspline tests before it
// reads on.
template <class Curve, class ToArray>
void put_bspline(field_sink& sink, Curve const* c, ToArray to_array) {
    if (!c || !c->get_cur()) return sink.put(none);
    curve_arrays a;
    int dimension = 0;
    // The dimension is not stored: points go out with three coordinates for plane curves as well,
    // and which of the two it is follows from the place in the record.
    to_array(c, dimension, a.degree, a.rational, a.count, a.points, a.weights, a.knot_count, a.knots, 0);
    sink.put(a.degree);
    sink.put(c->get_cur()->form);
    sink.put(a.count);
    put_poles(sink, a.count, a.points, a.weights);
    // The number of knots is not written, since the reader takes it as count + degree + 1: 6
    // points of degree 3 have 10 knots. Arrays with another number would shift everything after
    // them.
    put_numbers(sink, a.knot_count, a.knots);
}
void put(field_sink& sink, bs3_curve_def const* c) { put_bspline(sink, c, bs3_curve_to_array); }
void put(field_sink& sink, bs2_curve_def const* c) { put_bspline(sink, c, bs2_curve_to_array); }

// Reads what put_bspline wrote and leaves the making to a function given by the caller. Null means
// that no curve was stored, which is no error.
template <class Curve, class Make>
std::unique_ptr<Curve> bspline(field_source& source, Make make) {
    int const degree = source.get_int();
    if (degree == none) return nullptr;
    int const form = source.get_int(), count = source.get_int(), rational = source.get_int();
    // A curve needs more points than its degree, so a cubic needs at least 4. The test stands
    // before the loops because they take their lengths from these numbers.
    if (degree < 1 || degree > 1000 || form < bs_open || form > bs_periodic || count <= degree) bad_data();
    auto const points = values(count, [&] { return position(source); });
    // Without the flag no weights are in the row, so none may be read; the maker then gets a null
    // pointer instead of an empty array.
    auto const weights = values(rational ? count : 0, [&] { return number(source); });
    auto const knots = values(count + degree + 1, [&] { return number(source); });
    std::unique_ptr<Curve> result(make(degree, rational, count, points.data(), rational ? weights.data() : nullptr,
                                       static_cast<int>(knots.size()), knots.data()));
    if (!result) bad_data();
    result->get_cur()->form = form;
    return result;
}
// Fits the seven arguments that bspline hands over into the longer list of the library, adding the
// tolerances. plane_bspline does the same for curves in parameter space.
std::unique_ptr<bs3_curve_def> space_bspline(field_source& source) {
    return bspline<bs3_curve_def>(source, [](int degree, int rational, int count, QEBposition const* points,
                                             double const* weights, int knot_count, double const* knots) {
        return bs3_curve_from_ctrlpts(degree, rational, 0, 0, count, points, weights, QEBresabs, knot_count, knots,
                                      QEBresmch);
    });
}
std::unique_ptr<bs2_curve_def> plane_bspline(field_source& source) {
    return bspline<bs2_curve_def>(source, [](int degree, int rational, int count, QEBposition const* points,
                                             double const* weights, int knot_count, double const* knots) {
        return bs2_curve_from_ctrlpts(degree, rational, 0, 0, count, points, weights, QEBresabs, knot_count, knots,
                                      QEBresmch);
    });
}

void put(field_sink& sink, bs3_surf_def const* s) {
    if (!s || !s->get_sur()) return sink.put(none);
    int dimension, u_rational, v_rational, u_form, v_form, u_pole, v_pole, nu, nv;
    // Points and weights belong to the whole net but sit in u, which so owns them; v has only its
    // degree and knots, and its other pointers stay null.
    curve_arrays u, v;
    bs3_surface_to_array(s, dimension, u_rational, v_rational, u_form, v_form, u_pole, v_pole, nu, nv, u.points,
                         u.weights, u.degree, u.knot_count, u.knots, v.degree, v.knot_count, v.knots, 0);
    // Ten ints, in pairs of u and v. net reads them in this very order, followed by the weight
    // flag that put_poles writes.
    for (int const field : {u.degree, v.degree, u_rational, v_rational, u_form, v_form, u_pole, v_pole, nu, nv})
        sink.put(field);
    put_poles(sink, nu * nv, u.points, u.weights);
    put_numbers(sink, u.knot_count, u.knots);
    put_numbers(sink, v.knot_count, v.knots);
}
std::unique_ptr<bs3_surf_def> net(field_source& source) {
    int const u_degree = source.get_int();
    if (u_degree == none) return nullptr;
    int const v_degree = source.get_int();
    int const u_rational = source.get_int(), v_rational = source.get_int();
    int const u_form = source.get_int(), v_form = source.get_int();
    int const u_pole = source.get_int(), v_pole = source.get_int();
    int const nu = source.get_int(), nv = source.get_int(), weighted = source.get_int();
    // Holds for one direction and is asked for both: degree from 1 to 1000, a known form, a pole
    // flag from 0 to 3, and more points than the degree.
    auto const sound = [](int degree, int form, int pole, int count) {
        return degree >= 1 && degree <= 1000 && form >= bs_open && form <= bs_periodic && pole >= 0 && pole <= 3 &&
               count > degree;
    };
    // The order matters. Once both directions are sound, nv is at least 2, so the division cannot
    // be by zero, and it keeps nu * nv within an int: with nv = 4, nu may reach 268435456, a
    // product of exactly 2 to the 30th. Multiplying first could overflow before the test.
    if (!sound(u_degree, u_form, u_pole, nu) || !sound(v_degree, v_form, v_pole, nv) || nu > (1 << 30) / nv) bad_data();
    auto const points = values(nu * nv, [&] { return position(source); });
    auto const weights = values(weighted ? nu * nv : 0, [&] { return number(source); });
    auto const u_knots = values(nu + u_degree + 1, [&] { return number(source); });
    auto const v_knots = values(nv + v_degree + 1, [&] { return number(source); });
    // The maker gets copies, so the pole flags as read remain for setting again below.
    int found_u = u_pole, found_v = v_pole;
    // Built as open in both directions, with the stored forms put in afterwards. A direction is
    // passed as rational only if weights were read, so the maker is not told to expect weights
    // while their pointer is null.
    std::unique_ptr<bs3_surf_def> result(bs3_surface_from_ctrlpts(
        u_degree, u_rational && weighted, bs_open, found_u, nu, v_degree, v_rational && weighted, bs_open, found_v, nv,
        points.data(), weighted ? weights.data() : nullptr, QEBresabs, static_cast<int>(u_knots.size()), u_knots.data(),
        static_cast<int>(v_knots.size()), v_knots.data(), QEBresmch));
    if (!result) bad_data();
    bs_surface_data& data = *result->get_sur();
    data.form_u = u_form;
    data.form_v = v_form;
    data.pole_u = u_pole;
    data.pole_v = v_pole;
    data.rational_u = u_rational != 0;
    data.rational_v = v_rational != 0;
    return result;
}

// The lone -1 for null is matched by a case in load_surface. load_curve has no such case, so a
// curve inside a definition must be there.
void put(field_sink& sink, surface const* s) { s ? s->store(sink) : sink.put(none); }

// These overloads are the counterpart of put: the type of a field chooses how it is read and
// checked. A new field type in one of the lists below needs both a put and a read.
void read(field_source& source, int& value) { value = source.get_int(); }
void read(field_source& source, double& value) { value = number(source); }
void read(field_source& source, QEBvector& value) { value = vector(source); }
void read(field_source& source, QEBposition& value) { value = position(source); }
void read(field_source& source, QEBunit_vector& value) { value = direction(source); }

// The fields of the analytic shapes, for both ways.
auto fields(straight& s) { return std::tie(s.root, s.direction, s.scale); }
// The tie holds references to the members, so one list serves to write and to read and the two
// cannot drift apart. Its order is the order in the file; moving an entry makes rows already
// stored unreadable.
auto fields(ellipse& s) { return std::tie(s.centre, s.normal, s.major, s.ratio, s.offset); }
auto fields(degenerate_curve& s) { return std::tie(s.point); }
auto fields(plane& s) { return std::tie(s.root, s.normal, s.u_vector, s.v_reversed); }
// The base is an ellipse but is taken apart into single fields here, so it has no kind of its own
// in the row.
auto fields(cone& s) {
    ellipse& base = s.base;
    return std::tie(base.centre, base.normal, base.major, base.ratio, s.sine, s.cosine, s.u_scale, s.u_reversed);
}
auto fields(sphere& s) { return std::tie(s.centre, s.radius, s.origin, s.pole); }
auto fields(torus& s) { return std::tie(s.centre, s.normal, s.major_radius, s.minor_radius, s.origin); }

// Curves pass one set of limits, surfaces two, and they are written in the order of the arguments.
template <class Shape, class... Limits>
void put_shape(field_sink& sink, Shape const& shape, Limits const&... limits) {
    sink.put(shape.type());
    // The cast is there because fields wants a shape it can also fill; here each field is bound as
    // const and only read. The fold over the comma keeps the order of the list.
    std::apply([&](auto const&... field) { (put(sink, field), ...); }, fields(const_cast<Shape&>(shape)));
    (limits.store(sink), ...);
}

// Fills a default shape field by field and leaves its limits alone: load_curve and load_surface
// read those after their switch, for all kinds in the same way.
template <class Shape>
std::unique_ptr<Shape> read_shape(field_source& source) {
    auto shape = std::make_unique<Shape>();
    std::apply([&](auto&... field) { (read(source, field), ...); }, fields(*shape));
    return shape;
}

// The axis is a pointer to a member or a function of the shape, and std::invoke takes either. The
// cone needs a function because its normal lies within its base.
template <class Surface, class Axis>
std::unique_ptr<surface> read_surface(field_source& source, Axis axis) {
    auto shape = read_shape<Surface>(source);
    if (std::invoke(axis, *shape).is_zero(0.0)) bad_data(); // without one, points have no parameters there
    return shape;
}

// Laws: constant ones, and null. A definition over any other law is stored as what it makes.
bool storable(law const* l) { return !l || l->isa(constant_law::id()) || l->isa(vector_law::id()); }
// Must be asked only for laws that storable accepts, since what is not constant_law is cast to
// vector_law without a test. The dimension serves as the tag: 1 is followed by one number, 3 by a
// vector.
void put(field_sink& sink, law const* l) {
    if (!l) return sink.put(none);
    sink.put(l->return_dim());
    if (l->isa(constant_law::id())) return sink.put(static_cast<constant_law const*>(l)->value());
    put(sink, static_cast<vector_law const*>(l)->value());
}
// An absent law comes back as an empty handle, so its get() gives a null pointer. A dimension
// other than 1 or 3 raises.
detail::use_of<law> constant(field_source& source) {
    int const dimension = source.get_int();
    if (dimension == none) return {};
    if (dimension == 1) return detail::use_of<law>(new constant_law(number(source)));
    if (dimension == 3) return detail::use_of<law>(new vector_law(vector(source)));
    bad_data();
}
} // namespace

// ---- curves

void straight::store(field_sink& sink) const { put_shape(sink, *this, m_limits); }
void ellipse::store(field_sink& sink) const { put_shape(sink, *this, m_limits); }
void degenerate_curve::store(field_sink& sink) const { put_shape(sink, *this, m_limits); }

// A curve without a definition has -1 in place of the definition's kind and goes straight on to
// the reversed flag and the limits. With one, the shape, its fit tolerance and two pairs of
// surface and parameter curve come in between; each member of a pair may be null.
void intcurve::store(field_sink& sink) const {
    sink.put(type());
    sink.put(m_def ? m_def->type() : none);
    if (m_def) {
        put(sink, cur());
        sink.put(m_def->m_fitol);
        for (int i = 0; i < 2; ++i) {
            put(sink, m_def->m_surf[i].get());
            put(sink, m_def->m_pcur[i].get());
        }
    }
    sink.put(m_reversed ? 1 : 0);
    m_limits.store(sink);
}

curve* load_curve(field_source& source) {
    // Needs a name: an unnamed object would be destroyed at the end of this statement and the
    // depth would count nothing.
    nesting const level;
    std::unique_ptr<curve> result;
    // The case numbers have to be what type() of the shapes answers, since store writes that
    // first.
    switch (source.get_int()) {
    case 0: result = read_shape<degenerate_curve>(source); break;
    case 1: result = read_shape<straight>(source); break;
    case 2: result = read_shape<ellipse>(source); break;
    case 11: {
        auto loaded = std::make_unique<intcurve>();
        int const kind = source.get_int();
        if (kind != none) {
            auto shape = space_bspline(source);
            double const fitol = number(source);
            std::shared_ptr<surface const> supports[2];
            // Surfaces and lines wait here because the definition they belong to is made only
            // after both pairs are read.
            std::unique_ptr<bs2_curve_def> lines[2];
            for (int i = 0; i < 2; ++i) {
                supports[i].reset(load_surface(source));
                lines[i] = plane_bspline(source);
            }
            using definition = detail::use_of<int_cur>;
            if (kind == exact_int_cur::id())
                loaded->m_def = definition(new exact_int_cur(shape.release(), fitol));
            else if (kind == par_int_cur::id())
                loaded->m_def = definition(new par_int_cur(shape.release(), fitol));
            else if (kind == int_int_cur::id())
                loaded->m_def = definition(new int_int_cur(shape.release(), fitol));
            else
                bad_data();
            for (int i = 0; i < 2; ++i) {
                loaded->m_def->m_surf[i] = std::move(supports[i]);
                loaded->m_def->m_pcur[i] = std::move(lines[i]);
            }
        }
        // Outside the block above, as store writes the flag whether or not there is a definition.
        loaded->m_reversed = source.get_int() != 0;
        result = std::move(loaded);
        break;
    }
    default: bad_data();
    }
    // Every case that gets here has set the result, as an unknown kind has raised. The limits end
    // the record of each kind, so they are read once for all.
    result->m_limits.load(source);
    return result.release();
}

// ---- surfaces

void plane::store(field_sink& sink) const { put_shape(sink, *this, m_limits_u, m_limits_v); }
void cone::store(field_sink& sink) const { put_shape(sink, *this, m_limits_u, m_limits_v); }
void sphere::store(field_sink& sink) const { put_shape(sink, *this, m_limits_u, m_limits_v); }
void torus::store(field_sink& sink) const { put_shape(sink, *this, m_limits_u, m_limits_v); }

// The definition writes its own kind, so the row holds two kinds in succession: that of the
// spline, then that of its definition, or -1 without one.
void spline::store(field_sink& sink) const {
    sink.put(type());
    m_def ? m_def->store(sink) : sink.put(none);
    sink.put(m_reversed ? 1 : 0);
    m_limits_u.store(sink);
    m_limits_v.store(sink);
}

// ---- definitions of splines

void exact_spl_sur::store(field_sink& sink) const {
    sink.put(type());
    put(sink, present());
    sink.put(fitol());
}

// For definitions that cannot be written as what they are. It puts the kind of exact_spl_sur in
// place of its own, so the surface comes back as a plain net with its tolerance and no longer
// knows how it was made.
void spl_sur::store_shape(field_sink& sink) const {
    sink.put(exact_spl_sur::id());
    put(sink, const_cast<spl_sur*>(this)->sur(-1.0));
    sink.put(fitol());
}

// The whole base surface is nested here, and it may be an offset spline in turn; loading limits
// how far that goes.
void off_spl_sur::store(field_sink& sink) const {
    sink.put(type());
    put(sink, m_base.get());
    sink.put(m_distance);
}

// The profile is stored without a test for null, so it has to exist, as load_curve expects on the
// way back.
void rot_spl_sur::store(field_sink& sink) const {
    sink.put(type());
    m_profile->store(sink);
    put(sink, m_root);
    put(sink, m_axis);
    m_angle.store(sink);
}

void sum_spl_sur::store(field_sink& sink) const {
    sink.put(type());
    m_profile->store(sink);
    m_path->store(sink);
}

void sweep_spl_sur::store(field_sink& sink) const {
    // All laws are looked at before the first number goes out, because a sink cannot take back
    // what it has been given.
    for (auto const& one : m_laws)
        if (!storable(one.get())) return store_shape(sink);
    // Writes the kind, profile and path. type() in there must answer for the sweep, or
    // load_definition would make a plain sum and leave laws and frame unread.
    sum_spl_sur::store(sink);
    for (auto const& one : m_laws) put(sink, one.get());
    put(sink, m_frame);
}

// Only a law that follows a surface can be written as such; another one is stored by its shape.
// The ranges of the law's data come before those of this definition, four intervals in a row that
// only their order tells apart.
void law_spl_sur::store(field_sink& sink) const {
    auto const* const points = m_law->isa(surface_law::id()) ? static_cast<surface_law const*>(m_law.get()) : nullptr;
    if (!points || !points->on()) return store_shape(sink);
    auto const* const data = static_cast<surface_law_data const*>(points->data());
    sink.put(type());
    data->on().store(sink);
    put(sink, data->u_range());
    put(sink, data->v_range());
    put(sink, m_u);
    put(sink, m_v);
    sink.put(fitol());
    put(sink, m_placed);
}

namespace {
spl_sur* load_definition(field_source& source) {
    int const kind = source.get_int();
    if (kind == none) return nullptr;
    // Kinds in this range share one record, a net and its tolerance, so they are read before the
    // kind is looked at. One without a line of its own becomes an exact_spl_sur. Kinds with other
    // records must lie outside the range, since this test comes first.
    if (kind >= exact_spl_sur::id() && kind <= VBL_SURF::id()) {
        auto shape = net(source);
        double const fitol = number(source);
        if (kind == skin_spl_sur::id()) return new skin_spl_sur(shape.release(), fitol);
        if (kind == rb_blend_spl_sur::id()) return new rb_blend_spl_sur(shape.release(), fitol);
        if (kind == VBL_SURF::id()) return new VBL_SURF(shape.release(), fitol);
        return new exact_spl_sur(shape.release(), fitol);
    }
    if (kind == off_spl_sur::id()) return off_spl_sur::load(source);
    if (kind == rot_spl_sur::id()) return rot_spl_sur::load(source);
    if (kind == sum_spl_sur::id()) return sum_spl_sur::load(source);
    if (kind == sweep_spl_sur::id()) return sweep_spl_sur::load(source);
    if (kind == law_spl_sur::id()) return law_spl_sur::load(source);
    bad_data();
}
} // namespace

// How many offsets stand on one another here.
static int offsets_in(surface const* top) {
    // Anything that is no spline, and null too, fails the cast and ends the count with 0. An
    // offset of an offset of a plane gives 2.
    auto const* const shape = dynamic_cast<spline const*>(top);
    auto const* const offset = shape ? dynamic_cast<off_spl_sur const*>(&shape->def()) : nullptr;
    return offset ? 1 + offsets_in(offset->base()) : 0;
}

spl_sur* off_spl_sur::load(field_source& source) {
    std::shared_ptr<surface const> base(load_surface(source));
    // The base may bring two offsets, which makes three with the one being loaded; a base with
    // three raises.
    if (offsets_in(base.get()) > 2) bad_data(); // each asks its base at many places: some more would take for ever
    auto result = std::make_unique<off_spl_sur>(NULL_REF, number(source));
    result->m_base = std::move(base);
    return result.release();
}

spl_sur* rot_spl_sur::load(field_source& source) {
    std::unique_ptr<curve> const profile(load_curve(source));
    // Read in a statement of its own, because the order in which the arguments of make_unique are
    // evaluated is not fixed. Only one of them may read from the source.
    QEBposition const root = position(source);
    auto result = std::make_unique<rot_spl_sur>(*profile, root, axis(source));
    result->m_angle.load(source);
    return result.release();
}

spl_sur* sum_spl_sur::load(field_source& source) {
    // The constructor makes copies of both curves, so the loaded ones can go at the end of this
    // function. Neither is null, since load_curve returns a curve or raises.
    std::unique_ptr<curve> const profile(load_curve(source)), path(load_curve(source));
    return new sum_spl_sur(*profile, *path);
}

spl_sur* sweep_spl_sur::load(field_source& source) {
    std::unique_ptr<curve> const profile(load_curve(source)), path(load_curve(source));
    // Rail, twist and scale have to come in the order in which m_laws is walked when storing. A
    // law that was not stored is passed on as null.
    auto const rail = constant(source), twist = constant(source), scale = constant(source);
    auto result = std::make_unique<sweep_spl_sur>(*profile, *path, rail.get(), twist.get(), scale.get(),
                                                  profile->param_range(), path->param_range());
    // The leading colons are needed: inside the class the plain name would find the member
    // transform, not the reader above.
    result->m_frame = ::transform(source);
    return result.release();
}

spl_sur* law_spl_sur::load(field_source& source) {
    std::unique_ptr<surface> const on(load_surface(source));
    // load_surface may give null for a stored -1, but a law has to follow a real surface, and the
    // next lines dereference it.
    if (!on) bad_data();
    QEBinterval const on_u = interval(source), on_v = interval(source);
    detail::use_of const data(new surface_law_data(*on, on_u, on_v));
    detail::use_of const followed(new surface_law(data.get()));
    QEBinterval const u = interval(source), v = interval(source);
    auto result = std::make_unique<law_spl_sur>(followed.get(), u, v, number(source));
    result->m_placed = ::transform(source);
    return result.release();
}

surface* load_surface(field_source& source) {
    nesting const level;
    std::unique_ptr<surface> result;
    switch (source.get_int()) {
    // Returns before the limits are read, as nothing follows the -1 of an absent surface.
    case none: return nullptr;
    case 1: result = read_surface<plane>(source, &plane::normal); break;
    case 2: result = read_surface<cone>(source, [](cone const& s) { return s.base.normal; }); break;
    case 3: result = read_surface<sphere>(source, &sphere::pole); break;
    case 4: result = read_surface<torus>(source, &torus::normal); break;
    case 10: {
        auto loaded = std::make_unique<spline>();
        // May be null, when the spline was stored without a definition. The flag and the limits
        // follow in either case.
        loaded->m_def = detail::use_of<spl_sur>(load_definition(source));
        loaded->m_reversed = source.get_int() != 0;
        result = std::move(loaded);
        break;
    }
    default: bad_data();
    }
    result->m_limits_u.load(source);
    result->m_limits_v.load(source);
    return result.release();
}

// ---- parameter curves

void pcurve::store(field_sink& sink) const {
    // No kind goes ahead of this record, so the reader must know that a pcurve comes next. Curve
    // and surface may each be absent and then take a single -1.
    put(sink, m_cur.get());
    put(sink, m_surf.get());
    sink.put(m_fitol);
    sink.put(m_reversed ? 1 : 0);
    sink.put(m_offset.du);
    sink.put(m_offset.dv);
}

// Takes the fields in the order of pcurve::store. There is no depth guard here because
// load_surface, the one call that can nest, has its own.
pcurve load_pcurve(field_source& source) {
    pcurve result;
    result.m_cur = plane_bspline(source);
    result.m_surf.reset(load_surface(source));
    result.m_fitol = number(source);
    result.m_reversed = source.get_int() != 0;
    result.m_offset.du = number(source);
    result.m_offset.dv = number(source);
    return result;
}
