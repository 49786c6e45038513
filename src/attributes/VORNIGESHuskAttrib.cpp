/*
 * Saves, restores and copies the layer, label and colour attributes, whose data is handled by hand
 * and not through a fields() list. Each read_own takes values in the order in which write_own puts
 * them out, so the two must change together, and models already saved depend on that order. For
 * layers, layers() is the one place that bounds the list, and writing, reading, comparing and
 * printing all go through it.
 */
#include "attributes/VORNIGESHuskAttrib.h"

#include <algorithm>

#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/printing.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES, ATTRIB, "attrib_prav_iges");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_LAYER, ATTRIB_PRAV_IGES, "attrib_prav_iges_layer");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_LABEL, ATTRIB_PRAV_IGES, "attrib_prav_iges_label");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_COLOR, ATTRIB_PRAV_IGES, "attrib_prav_iges_color");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_LINEWEIGHT, ATTRIB_PRAV_IGES, "attrib_prav_iges_LINEWEIGHT");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_DE_ENTRY, ATTRIB_PRAV_IGES, "attrib_prav_iges_de_entry");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_LINEFONT, ATTRIB_PRAV_IGES, "attrib_prav_iges_linefont");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_TOLM_SURF_RANGE, ATTRIB_PRAV_IGES, "attrib_prav_iges_tolm_surf_range");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_SURF_RANGE, ATTRIB_PRAV_IGES, "attrib_prav_iges_surf_range");
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_IGES_SRFMAP, ATTRIB_PRAV_IGES, "attrib_prav_iges_srfmap");

// The fields are public: whatever count stands there, the list ends where it ends.
std::span<int const> ATTRIB_PRAV_IGES_LAYER::layers() const {
    // A single layer is no list: layer_number is then the layer itself, and the span points at
    // that field.
    if (mult_layer != 1) return {&layer_number, 1};
    // A count of 14 gives ten values, one of -3 none.
    return std::span(layer_list).first(std::clamp(layer_number, 0, most_layers));
}

void ATTRIB_PRAV_IGES_LAYER::set_mult_layer(int const& count, int const* values) {
    // Has to come before the first assignment, since it announces the change while the old values
    // still stand.
    before_change();
    mult_layer = 1;
    // Both fields are set before the copy because layers() reads them. A negative count is kept as
    // it is, but nothing is copied then.
    layer_number = std::min(count, most_layers);
    std::copy_n(values, layers().size(), layer_list);
}

int ATTRIB_PRAV_IGES_LAYER::get_mult_layer(int*& values) const {
    if (mult_layer != 1) return 0;
    std::ranges::copy(layers(), values);
    return 1;
}

bool ATTRIB_PRAV_IGES_LAYER::operator==(ATTRIB_PRAV_IGES_LAYER const& other) const {
    // Entries beyond the count may differ without making two attributes unequal.
    return mult_layer == other.mult_layer && layer_number == other.layer_number &&
           std::ranges::equal(layers(), other.layers());
}

void ATTRIB_PRAV_IGES_LAYER::debug_ent(std::FILE* file) const {
    iges_attrib::debug_ent(file);
    tolm_fprintf(file, "\tIGES_LAYER Attr : %ld\n", reinterpret_cast<long>(this));
    tolm_fprintf(file, "\t\tSize : %d\t: %s\n", layer_number, mult_layer == 1 ? "MultiValued" : "SingleValued");
    if (mult_layer != 1 || layers().empty()) return;
    tolm_fprintf(file, "\t\tValues : ");
    for (int const layer : layers().first(layers().size() - 1)) tolm_fprintf(file, "%d, ", layer);
    tolm_fprintf(file, "%d\n", layers().back());
}

void ATTRIB_PRAV_IGES_LAYER::write_own() const {
    write_int(layer_number);
    write_int(mult_layer == 1);
    if (mult_layer != 1) return;
    // A layer_number of 14 has been written as it stands, but only ten values follow; read_own
    // caps the number before it reads the list, so both agree on the length.
    for (int const layer : layers()) write_int(layer);
}

void ATTRIB_PRAV_IGES_LAYER::read_own() {
    layer_number = read_int();
    mult_layer = read_int() == 1;
    if (mult_layer != 1) return;
    layer_number = std::min(layer_number, most_layers);
    std::generate_n(layer_list, layers().size(), read_int);
}

void ATTRIB_PRAV_IGES_LAYER::copy_own(ATTRIB_PRAV_IGES_LAYER const& from) {
    layer_number = from.layer_number;
    // Goes through set_mult_layer so that the count is capped and only the entries in use are
    // copied.
    if (from.mult_layer == 1) set_mult_layer(from.layer_number, from.layer_list);
}

void ATTRIB_PRAV_IGES_LABEL::write_own() const {
    write_int(label_number);
    write_literal(label);
}

void ATTRIB_PRAV_IGES_LABEL::read_own() {
    label_number = read_int();
    read_string(label);
}

void ATTRIB_PRAV_IGES_LABEL::copy_own(ATTRIB_PRAV_IGES_LABEL const& from) {
    label_number = from.label_number;
    std::ranges::copy(from.label, label);
}

void ATTRIB_PRAV_IGES_COLOR::write_own() const {
    write_int(color_number);
    for (double const part : rgb) write_real(part);
    write_literal(color_name);
}

void ATTRIB_PRAV_IGES_COLOR::read_own() {
    static constexpr double standard_colors[][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1},
                                                    {1, 1, 0}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}};
    color_number = read_int();
    std::ranges::generate(rgb, read_real);
    // The stored parts are read even for a standard colour, as they stand before the name in the
    // data; the table then replaces them. Number 2 takes the second row, {1, 0, 0}.
    if (color_number >= 1 && color_number <= 8) std::ranges::copy(standard_colors[color_number - 1], rgb);
    read_string(color_name);
}

void ATTRIB_PRAV_IGES_COLOR::copy_own(ATTRIB_PRAV_IGES_COLOR const& from) {
    color_number = from.color_number;
    std::ranges::copy(from.rgb, rgb);
    std::ranges::copy(from.color_name, color_name);
}

void ATTRIB_PRAV_IGES_DE_ENTRY::carry_to(ENTITY* entity) const {
    // Reached through the split, merge and copy hooks of iges_attrib. The entity gets an attribute
    // of its own with the same number, and this one stays with its owner.
    new ATTRIB_PRAV_IGES_DE_ENTRY(entity, de_number); // its owner's from now on
}
