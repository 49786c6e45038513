#pragma once

#pragma GCC visibility push(default)

struct Gk_Def {
    static inline double FuzzKnot = 1e-9;    // parameter values
    static inline double FuzzReal = 1e-10;   // real numbers, unit vectors
    static inline double FuzzPos  = 1e-6;    // positions, lengths, radii
    static inline double FuzzSnap = 1e-3;    // largest gap over which a vertex or a curve end is snapped
    static constexpr double VORNPI = 3.14159265358979323846;
};
inline double VORNResabs = 1e-6;             // the framework's absolute tolerance; not the kernel's QEBresabs

struct Gk_Func {
    static bool equal(double a, double b, double tolerance);    // a == b, or |a - b| <= tolerance
    static bool lesseq(double a, double b, double tolerance);   // a <= b + tolerance
};

#pragma GCC visibility pop
