/*
 * Looks for faults in the B-splines behind curves and surfaces, returns them as a linked list that
 * the caller owns, and repairs some of them on request. The d3 and bs3 checks first let
 * forced_answer supply the result, then hand the B-spline to check_curve or check_surface, which
 * put their questions through a report. Bad closure and coincident poles are the two faults that a
 * check can mend. It does so after the last question, so the list describes the shape as it came
 * in, and a null list means that nothing asked for was found.
 */
#include "platform/kernel/bspline/checks.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "platform/kernel/bspline/findings.h"
#include "platform/kernel/bspline/hits.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/entry_check.h"

check_status_list::check_status_list(check_status status) : m_status(status) {}

// Returns the head, which is the old one unless `list` was null. The new entry goes to the end, so
// the order of the calls is the order of the list.
check_status_list* check_status_list::add_error(check_status_list* list, check_status status, void const*) {
    // Made before the list is touched, so a failed allocation leaves the list as it was.
    auto* const entry = new check_status_list(status);
    if (!list) return entry;
    check_status_list* last = list;
    while (last->m_next) last = last->m_next;
    last->m_next = entry;
    return list;
}

check_status_list* check_status_list::add_error(check_status status, void const* details) {
    return add_error(nullptr, status, details);
}

// For a list that exists, `whole` is the head that `list` already owns, so only an empty one has
// to take it over. A reset in the other case would delete the very entries it should keep.
void check_status_list::add_error(std::unique_ptr<check_status_list>& list, check_status status) {
    check_status_list* const whole = add_error(list.get(), status);
    if (!list) list.reset(whole);
}

check_status_list* check_status_list::all_errors() {
    std::unique_ptr<check_status_list> list;
    for (check_status const status : {check_irregular, check_self_intersecting, check_bad_closure,
                                      check_coincident_ctrlpts, check_singular, check_non_G0, check_illegal})
        add_error(list, status);
    return list.release();
}

check_status check_status_list::status() const { return m_status; }

check_status_list* check_status_list::next() const { return m_next; }

bool check_status_list::contains(check_status status) const {
    for (check_status_list const* entry = this; entry; entry = entry->m_next)
        if (entry->m_status == status) return true;
    return false;
}

check_status_list::~check_status_list() {
    for (check_status_list* entry = m_next; entry;) { // not by recursion: a list may be long
        check_status_list* const later = entry->m_next;
        // Cut off first, so that the destructor of this entry finds no followers and this loop
        // stays the only one that deletes them.
        entry->m_next = nullptr;
        delete entry;
        entry = later;
    }
}

namespace {

// Asks the questions in rising order of their numbers, and only those that the caller wants answered.
class report {
public:
    // The list of questions is not copied and has to outlive the report. Null asks for every
    // status.
    explicit report(check_status_list const* asked) : m_asked(asked) {}

    // True only when the status was asked for and the fault is there. The checks use the answer to
    // decide on a repair, so a fault that nobody asked about is neither looked for nor mended.
    template <class Question>
    bool ask(check_status status, Question const& found) {
        if (m_asked && !m_asked->contains(status)) return false;
        if (!found()) return false;
        add(status);
        return true;
    }
    // Goes past the test of what was asked, which is how an illegal shape gets reported to every
    // caller.
    void add(check_status status) { check_status_list::add_error(m_list, status); }
    check_status_list* list() { return m_list.release(); }

private:
    check_status_list const* m_asked;
    std::unique_ptr<check_status_list> m_list;
};

// Keeps the order of the numbers as given. No numbers give null, which reads as a shape without
// faults.
check_status_list* list_of(std::vector<int> const& numbers) {
    std::unique_ptr<check_status_list> list;
    for (int const number : numbers) check_status_list::add_error(list, check_status(number));
    return list.release();
}

bool crosses_itself(bs3_curve_def* c) { return !detail::take_hits(bs3_curve_self_int(c)).empty(); }

bool spread_poles(bs_curve_data& data) {
    bool const changed = detail::spread_poles(data);
    data.changed();
    return changed;
}

bool spread_poles(bs_surface_data& net) {
    detail::spline_row along_u = net.row_u();
    bool changed = detail::spread_poles(along_u);
    if (changed) net.set_row_u(std::move(along_u));
    // Read only now, so that it holds the poles that the pass along u has moved. A row taken
    // earlier would put the old ones back.
    detail::spline_row along_v = net.row_v();
    if (detail::spread_poles(along_v)) {
        net.set_row_v(std::move(along_v));
        changed = true;
    }
    if (changed) net.changed();
    return changed;
}

// Whether the form stays or changes, it fits the ends afterwards.
bool mend_closure(bs3_curve_def* c) {
    bs_curve_data& data = *c->get_cur();
    int const form = data.form;
    bool const joined = detail::join_ends(data);
    data.changed();
    // Comes after the joining, because the form depends on where the ends are now. If the ends
    // were not joined but the form comes out different, that counts as a change too.
    bs3_curve_determine_form(c);
    return joined || data.form != form;
}

bool mend_closure(bs3_surf_def* s) {
    bs_surface_data& net = *s->get_sur();
    // Kept for the comparison at the end, since the calls that determine the forms may overwrite
    // them.
    int const form_u = net.form_u, form_v = net.form_v;
    detail::spline_row along_u = net.row_u();
    bool const joined_u = detail::join_ends(along_u);
    if (joined_u) net.set_row_u(std::move(along_u));
    detail::spline_row along_v = net.row_v();
    bool const joined_v = detail::join_ends(along_v);
    if (joined_v) net.set_row_v(std::move(along_v));
    net.changed();
    bs3_surface_determine_form_u(s);
    bs3_surface_determine_form_v(s);
    return joined_u || joined_v || net.form_u != form_u || net.form_v != form_v;
}

check_status_list* check_curve(bs3_curve_def* c, check_status_list const* asked, bool repair, check_fix& applied) {
    applied.changed = 0;
    // No B-spline means no findings. Lines and conics pass this way, as d3_cu_check hands over
    // null for them.
    if (!c || !c->get_cur()) return nullptr;
    bs_curve_data& data = *c->get_cur();
    report findings(asked);
    if (!detail::all_finite(data)) { // nothing else can be measured
        findings.add(check_illegal);
        return findings.list();
    }
    findings.ask(check_irregular, [&] { return detail::stalls(data); });
    findings.ask(check_self_intersecting, [&] { return crosses_itself(c); });
    bool const open_ends = findings.ask(check_bad_closure, [&] { return detail::badly_closed(data, data.form); });
    bool const crowded = findings.ask(check_coincident_ctrlpts, [&] { return detail::has_coincident_poles(data); });
    findings.ask(check_non_G0, [&] { return detail::has_gap(data); });
    // Both repairs wait until all questions are answered, and either one is enough to set the
    // flag.
    if (repair && open_ends) applied.changed |= mend_closure(c);
    if (repair && crowded) applied.changed |= spread_poles(data);
    return findings.list();
}

// Works like check_curve, but closure, poles and gaps are looked at along u and along v, and a
// fault in one direction is enough.
check_status_list* check_surface(spline const& s, bs3_surf_def* net, check_status_list const* asked, bool repair,
                                 check_fix& applied) {
    applied.changed = 0;
    if (!net || !net->get_sur()) return nullptr;
    bs_surface_data& data = *net->get_sur();
    detail::spline_row along_u = data.row_u(), along_v = data.row_v();
    report findings(asked);
    if (!detail::all_finite(along_u) || !detail::all_finite(along_v)) {
        findings.add(check_illegal);
        return findings.list();
    }
    // The costliest look, and most callers ask for other things.
    std::optional<detail::normal_findings> seen;
    // Looks at the normals on first use and keeps the result for the later questions. A caller who
    // asks for neither check_irregular nor check_singular pays nothing, unless the surface is an
    // off_spl_sur.
    auto const normals = [&] { return seen ? *seen : seen.emplace(detail::look_at_normals(s, data)); };
    // Vanishing normals count here and again under check_singular, so one net can yield both 0 and
    // 8. Normals that only turn over yield 0 alone.
    findings.ask(check_irregular, [&] { return normals().vanishes || normals().turns_over; });
    findings.ask(check_self_intersecting, [&] { return detail::crosses_itself(net); });
    bool const open_ends = findings.ask(check_bad_closure, [&] {
        return detail::badly_closed(along_u, data.form_u) || detail::badly_closed(along_v, data.form_v);
    });
    bool const crowded = findings.ask(check_coincident_ctrlpts, [&] {
        return detail::has_coincident_poles(along_u) || detail::has_coincident_poles(along_v);
    });
    findings.ask(check_singular, [&] { return normals().vanishes; });
    findings.ask(check_non_G0, [&] { return detail::has_gap(along_u) || detail::has_gap(along_v); });
    // This status has the highest number, so adding it last keeps the list in rising order.
    if (s.def().type() == off_spl_sur::id() && normals().against_base) findings.add(check_illegal); // asked or not
    if (repair && open_ends) applied.changed |= mend_closure(net);
    if (repair && crowded) applied.changed |= spread_poles(data);
    return findings.list();
}

} // namespace

check_status_list* d3_cu_check(curve const& c, optional_ref<check_fix const> request, optional_ref<check_fix> applied,
                               check_status_list const* asked, double) {
    TOLMExceptionCheck("d3_cu_check");
    if (auto const numbers = forced_answer("d3_cu_check")) return list_of(*numbers);
    check_fix unwanted;
    // Any value but 0 asks for all the repairs there are. Without a request the check only looks.
    bool const repair = request && request->repairs;
    bs3_curve_def* const own = is_intcurve(&c) ? static_cast<intcurve const&>(c).cur(-1.0, 0) : nullptr;
    // `unwanted` takes the result when the caller gave no record, so check_curve can write to it
    // without a test.
    return check_curve(own, asked, repair, applied ? *applied : unwanted);
}

check_status_list* d3_sf_check(surface const& s, optional_ref<check_fix const> request, optional_ref<check_fix> applied,
                               check_status_list const* asked) {
    TOLMExceptionCheck("d3_sf_check");
    if (auto const numbers = forced_answer("d3_sf_check")) return list_of(*numbers);
    // Has to come before the cast below, which holds for a spline alone.
    if (!is_spline(&s)) return nullptr;
    check_fix unwanted;
    bool const repair = request && request->repairs;
    auto const& shape = static_cast<spline const&>(s);
    return check_surface(shape, shape.sur(-1.0), asked, repair, applied ? *applied : unwanted);
}

check_status_list* bs3_curve_check(bs3_curve_def* c, intcurve const&, check_status_list const* asked) {
    TOLMExceptionCheck("bs3_curve_check");
    if (auto const numbers = forced_answer("bs3_curve_check")) return list_of(*numbers);
    check_fix unwanted;
    return check_curve(c, asked, false, unwanted);
}

check_status_list* bs3_surface_check(bs3_surf_def* net, spline const& s, check_fix const& request, check_fix& applied,
                                     check_status_list const* asked) {
    TOLMExceptionCheck("bs3_surface_check");
    if (auto const numbers = forced_answer("bs3_surface_check")) return list_of(*numbers);
    return check_surface(s, net, asked, request.repairs != 0, applied);
}

int check_bs3_curve_self_intersections(bs3_curve_def* c) {
    TOLMExceptionCheck("check_bs3_curve_self_intersections");
    if (auto const answer = forced_answer("check_bs3_curve_self_intersections"))
        return answer->empty() ? 0 : answer->front();
    // A missing curve answers 0, the same as one that crosses itself.
    return c && c->get_cur() && !crosses_itself(c);
}

int any_surface_errors(surface const& s) {
    TOLMExceptionCheck("any_surface_errors");
    if (auto const answer = forced_answer("any_surface_errors")) return answer->empty() ? 0 : answer->front();
    // Asks for every status and no repair. The temporary owner deletes the list once it has been
    // compared with null.
    return std::unique_ptr<check_status_list>(d3_sf_check(s)) != nullptr;
}

// The request is never read, so it does no harm that writing to `applied` may overwrite it when
// both are one record.
void bs3_curve_fix_extra_knots(bs3_curve_def* c, check_fix const&, check_fix& applied) {
    TOLMExceptionCheck("bs3_curve_fix_extra_knots");
    applied.changed = 0;
    if (!c || !c->get_cur()) return;
    applied.changed = detail::drop_surplus_knots(*c->get_cur());
    c->get_cur()->changed();
}

void bs3_curve_fix_coi_verts(bs3_curve_def* c, check_fix const&, check_fix& applied) {
    TOLMExceptionCheck("bs3_curve_fix_coi_verts");
    applied.changed = 0;
    if (!c || !c->get_cur()) return;
    applied.changed = spread_poles(*c->get_cur());
}

void bs3_surface_fix_degeneracy(bs3_surf_def* s, check_fix const&, check_fix& applied) {
    TOLMExceptionCheck("bs3_surface_fix_degeneracy");
    // A missing surface stops the chain before spread_poles and reports 0.
    applied.changed = s && s->get_sur() && spread_poles(*s->get_sur());
}
