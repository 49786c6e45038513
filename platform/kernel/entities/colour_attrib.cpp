/*
 * Registers the colour attributes and RH_MATERIAL with the entity system and supplies the colour
 * values that they hold. Colours built from three numbers, by a caller or by read_fields, pass
 * through one constructor that clamps each component, so what is stored lies between 0 and 1. An
 * index or a material pointer is stored as given.
 */
#include "platform/kernel/entities/colour_attrib.h"

#include <algorithm>

#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(ATTRIB_ST, ATTRIB, "attrib_st");
REGISTER_ENTITY_CLASS(ATTRIB_RGB, ATTRIB_ST, "attrib_rgb");
REGISTER_ENTITY_CLASS(NO_MERGE_ATTRIB, ATTRIB_ST, "no_merge_attrib");
REGISTER_ENTITY_CLASS(ATTRIB_TSL, ATTRIB, "attrib_tsl");
REGISTER_ENTITY_CLASS(ATTRIB_COL, ATTRIB_TSL, "attrib_col");
REGISTER_ENTITY_CLASS(RH_MATERIAL, ENTITY, "rh_material");
REGISTER_ENTITY_CLASS(ATTRIB_RH, ATTRIB, "attrib_rh");
REGISTER_ENTITY_CLASS(ATTRIB_RENDER, ATTRIB_RH, "attrib_render");

// Files and sources say what they like.
static double fraction(double value) { return value > 0.0 ? std::min(value, 1.0) : 0.0; } // 0 for no number, too

rgb_color::rgb_color(double red, double green, double blue)
    : m_red(fraction(red)), m_green(fraction(green)), m_blue(fraction(blue)) {}

rgb_color::rgb_color(int index) {
    static constexpr double colors[][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1},
                                           {0, 1, 1}, {1, 1, 0}, {1, 0, 1}, {1, 1, 1}};
    // Any other index leaves black, from the member initialisers; 5 takes the row {1, 1, 0}.
    if (index < 0 || index > 7) return;
    m_red = colors[index][0];
    m_green = colors[index][1];
    m_blue = colors[index][2];
}

void write_fields(rgb_color const& color) {
    write_real(color.red()), write_real(color.green()), write_real(color.blue());
}

void read_fields(rgb_color& color) {
    // The reads stand in separate steps because the order in which arguments are evaluated is not
    // fixed; blue has to come last, as write_fields puts it.
    double const red = read_real(), green = read_real();
    color = rgb_color(red, green, read_real());
}

ATTRIB_RGB::ATTRIB_RGB(ENTITY* owner, rgb_color const& color) : entity_class(owner), m_color(color) {}

int get_ATTRIB_TSL_TYPE() { return ATTRIB_TSL_TYPE; }

ATTRIB_COL::ATTRIB_COL(ENTITY* owner, int color) : entity_class(owner), m_color(color) {}

bool rh_get_material_color(RH_MATERIAL* material, double& red, double& green, double& blue) {
    // Both tests come before the first assignment, so a caller's default colour survives a false.
    if (!material || !material->m_color) return false;
    red = material->m_color->red();
    green = material->m_color->green();
    blue = material->m_color->blue();
    return true;
}

ATTRIB_RENDER::ATTRIB_RENDER(ENTITY* owner, RH_MATERIAL* material) : entity_class(owner), m_material(material) {}
