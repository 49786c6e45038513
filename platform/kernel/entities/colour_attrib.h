#pragma once

#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/attrib.h"

#pragma GCC visibility push(default)

class rgb_color {                                           // 0 to 1 each
public:
    rgb_color() = default;                                  // black
    rgb_color(double red, double green, double blue);
    explicit rgb_color(int index);                          // 0 black, 1 red, 2 green, 3 blue, 4 cyan, 5 yellow, 6 magenta, 7 white
    double red() const;
    double green() const;
    double blue() const;
private:
    double m_red = 0.0, m_green = 0.0, m_blue = 0.0;
};

ENTITY_CLASS(ATTRIB_ST);
class ATTRIB_ST : public entity_class<ATTRIB_ST, ATTRIB> { using entity_class::entity_class; };
ENTITY_CLASS(ATTRIB_RGB);
class ATTRIB_RGB : public entity_class<ATTRIB_RGB, ATTRIB_ST> {
public:
    explicit ATTRIB_RGB(ENTITY* owner = nullptr, rgb_color const& color = {});
    rgb_color const& color() const;
    void set_color(rgb_color const&);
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
    int color() const;                                      // an index, may be negative
};

ENTITY_CLASS(RH_MATERIAL);
class RH_MATERIAL : public entity_class<RH_MATERIAL, ENTITY> {
public:
    RH_MATERIAL() = default;                                // without a colour
    explicit RH_MATERIAL(rgb_color const& color);
};
bool rh_get_material_color(RH_MATERIAL*, double& red, double& green, double& blue);     // false: none, outputs untouched
ENTITY_CLASS(ATTRIB_RH);
class ATTRIB_RH : public entity_class<ATTRIB_RH, ATTRIB> { using entity_class::entity_class; };
ENTITY_CLASS(ATTRIB_RENDER);
class ATTRIB_RENDER : public entity_class<ATTRIB_RENDER, ATTRIB_RH> {
public:
    explicit ATTRIB_RENDER(ENTITY* owner = nullptr, RH_MATERIAL* material = nullptr);
    RH_MATERIAL* material() const;
};

#pragma GCC visibility pop
