#pragma once

#pragma GCC visibility push(default)

// Curves and surfaces as a row of numbers: `store` of a shape writes it, the load function of its kind makes the shape anew.
// That belongs to the caller, and is null where none was stored. A row that makes no shape raises.
class field_sink {
public:
    virtual ~field_sink() = default;
    virtual void put(int) = 0;
    virtual void put(double) = 0;
};
class field_source {
public:
    virtual ~field_source() = default;
    virtual int    get_int() = 0;
    virtual double get_double() = 0;
};
class curve;
class surface;
class pcurve;
curve*   load_curve(field_source&);
surface* load_surface(field_source&);
pcurve   load_pcurve(field_source&);

#pragma GCC visibility pop
