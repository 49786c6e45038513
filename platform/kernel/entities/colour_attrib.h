/*
 * Describes a colour value and the attributes that tie a colour to an entity. Classes with data
 * list it in fields(), which names the member and the kind of field it is. An ATTRIB_RGB holds its
 * colour itself and an ATTRIB_COL an index, while an ATTRIB_RENDER points to an RH_MATERIAL, whose
 * optional colour is read through rh_get_material_color.
 */
#pragma once

#include <optional>
#include <tuple>

#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/attrib.h"

#pragma GCC visibility push(default)

class rgb_color {                                           // 0 to 1 each
public:
    rgb_color() = default;                                  // black
    // Clamps each component: (-0.2, 0.5, 3) becomes (0, 0.5, 1).
    rgb_color(double red, double green, double blue);
    explicit rgb_color(int index);                          // 0 black, 1 red, 2 green, 3 blue, 4 cyan, 5 yellow, 6 magenta, 7 white
    double red() const { return m_red; }
    double green() const { return m_green; }
    double blue() const { return m_blue; }
    // Exact, without tolerance. A colour still equals itself when it was built from something that
    // is no number, since that was stored as 0.
    friend bool operator==(rgb_color const&, rgb_color const&) = default;
private:
    double m_red = 0.0, m_green = 0.0, m_blue = 0.0;
};
// The pair must agree on three reals in the order red, green, blue; a change to one needs the same
// change in the other.
void write_fields(rgb_color const&);
void read_fields(rgb_color&);

// Three families say what colour an entity has: an own red, green and blue, an index, or a material.
ENTITY_CLASS(ATTRIB_ST);
class ATTRIB_ST : public entity_class<ATTRIB_ST, ATTRIB> { using entity_class::entity_class; };
ENTITY_CLASS(ATTRIB_RGB);
class ATTRIB_RGB : public entity_class<ATTRIB_RGB, ATTRIB_ST> {
public:
    explicit ATTRIB_RGB(ENTITY* owner = nullptr, rgb_color const& color = {});
    rgb_color const& color() const { return m_color; }
    // color() hands out a const reference, so later changes from outside come through here and
    // through change().
    void set_color(rgb_color const& now) { change(m_color, now); }
    static constexpr auto fields() { return std::tuple(value_field("color", &ATTRIB_RGB::m_color)); }
private:
    rgb_color m_color;
};
ENTITY_CLASS(NO_MERGE_ATTRIB);                              // its edge or vertex is not merged away
class NO_MERGE_ATTRIB : public entity_class<NO_MERGE_ATTRIB, ATTRIB_ST> { using entity_class::entity_class; };

ENTITY_CLASS(ATTRIB_TSL);
class ATTRIB_TSL : public entity_class<ATTRIB_TSL, ATTRIB> { using entity_class::entity_class; };
int get_ATTRIB_TSL_TYPE();
ENTITY_CLASS(ATTRIB_COL);
class ATTRIB_COL : public entity_class<ATTRIB_COL, ATTRIB_TSL> {
public:
    explicit ATTRIB_COL(ENTITY* owner = nullptr, int color = 0);
    int color() const { return m_color; }                   // an index, may be negative
    static constexpr auto fields() { return std::tuple(value_field("color", &ATTRIB_COL::m_color)); }
private:
    int m_color;
};

ENTITY_CLASS(RH_MATERIAL);
class RH_MATERIAL : public entity_class<RH_MATERIAL, ENTITY> {
public:
    RH_MATERIAL() = default;                                // without a colour
    explicit RH_MATERIAL(rgb_color const& color) : m_color(color) {}
    static constexpr auto fields() { return std::tuple(value_field("color", &RH_MATERIAL::m_color)); }
private:
    friend bool rh_get_material_color(RH_MATERIAL*, double& red, double& green, double& blue);
    // Empty is not the same as black: a material without a colour makes rh_get_material_color
    // return false, one given black returns true with three zeros.
    std::optional<rgb_color> m_color;
};
bool rh_get_material_color(RH_MATERIAL*, double& red, double& green, double& blue);     // false: none, outputs untouched
ENTITY_CLASS(ATTRIB_RH);
class ATTRIB_RH : public entity_class<ATTRIB_RH, ATTRIB> { using entity_class::entity_class; };
ENTITY_CLASS(ATTRIB_RENDER);
class ATTRIB_RENDER : public entity_class<ATTRIB_RENDER, ATTRIB_RH> {
public:
    explicit ATTRIB_RENDER(ENTITY* owner = nullptr, RH_MATERIAL* material = nullptr);
    // May be null, and can be handed on as it is: rh_get_material_color answers false for null.
    RH_MATERIAL* material() const { return m_material; }
    static constexpr auto fields() { return std::tuple(part_field("material", &ATTRIB_RENDER::m_material)); }
private:
    RH_MATERIAL* m_material;
};

#pragma GCC visibility pop
