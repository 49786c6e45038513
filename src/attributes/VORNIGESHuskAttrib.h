#pragma once

#include <cstdio>
#include <span>
#include <tuple>

#include "platform/kernel/geometry/interval.h"

#include "foundation/export.h"
#include "attributes/persisted_attrib.h"

// IGES data as older models keep it on their entities. The classes are here so that such models load and save without
// loss; nothing in the library makes one. VORNTolmBRepAttribTransfer turns what it knows into named attributes.
EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES : public entity_class<ATTRIB_PRAV_IGES, ATTRIB> {
public:
    using entity_class::entity_class;                          // (ENTITY* owner), as in the whole family; null: unowned
};

// A kind of the family. When its entity hands attributes to another one (a split, a merge, copy_attrib), this one stays
// behind, unless the kind says in carry_to how it goes along. Copying a model copies it like any other.
template <class Self>
class iges_attrib : public persisted_attrib<Self, ATTRIB_PRAV_IGES> {
public:
    using persisted_attrib<Self, ATTRIB_PRAV_IGES>::persisted_attrib;
    void split_owner(ENTITY* piece) override { this->self().carry_to(piece); }
    void merge_owner(ENTITY* other, int) override { this->self().carry_to(other); }
    void copy_owner(ENTITY* copy) override { this->self().carry_to(copy); }
    void carry_to(ENTITY*) const {}
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_LAYER);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_LAYER : public iges_attrib<ATTRIB_PRAV_IGES_LAYER> {
public:
    using iges_attrib::iges_attrib;
    static constexpr int most_layers = 10;
    int layer_number            = 0;                           // of several layers: how many
    int layer_list[most_layers] = {};
    int mult_layer              = 0;                           // 1: several layers

    std::span<int const> layers() const;                       // the one or the several
    void set_mult_layer(int const& count, int const* values);  // takes the first 10
    int  get_mult_layer(int*& values) const;                   // 0: one layer, values untouched; else room for 10 is needed
    bool operator==(ATTRIB_PRAV_IGES_LAYER const& other) const;

    void debug_ent(std::FILE* file) const override;
    void write_own() const;
    void read_own();
    void copy_own(ATTRIB_PRAV_IGES_LAYER const& from);
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_LABEL);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_LABEL : public iges_attrib<ATTRIB_PRAV_IGES_LABEL> {
public:
    using iges_attrib::iges_attrib;
    int  label_number = 0;
    char label[16]    = "";                                    // always terminated

    void write_own() const;
    void read_own();
    void copy_own(ATTRIB_PRAV_IGES_LABEL const& from);
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_COLOR);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_COLOR : public iges_attrib<ATTRIB_PRAV_IGES_COLOR> {
public:
    using iges_attrib::iges_attrib;
    int    color_number   = 0;                                 // 1 to 8: a standard colour, which a restore puts into rgb
    double rgb[3]         = {};                                // 0 to 1
    char   color_name[32] = "";                                // always terminated

    void write_own() const;
    void read_own();
    void copy_own(ATTRIB_PRAV_IGES_COLOR const& from);
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_LINEWEIGHT);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_LINEWEIGHT : public iges_attrib<ATTRIB_PRAV_IGES_LINEWEIGHT> {
public:
    using iges_attrib::iges_attrib;
    double line_weight = 1.0;
    static constexpr auto fields()
    {
        return std::tuple(value_field("line_weight", &ATTRIB_PRAV_IGES_LINEWEIGHT::line_weight));
    }
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_DE_ENTRY);              // directory entry; goes along with its entity
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_DE_ENTRY : public iges_attrib<ATTRIB_PRAV_IGES_DE_ENTRY> {
public:
    int de_number;
    explicit ATTRIB_PRAV_IGES_DE_ENTRY(ENTITY* owner = nullptr, int number = 0) : iges_attrib(owner), de_number(number) {}
    static constexpr auto fields()
    {
        return std::tuple(value_field("de_number", &ATTRIB_PRAV_IGES_DE_ENTRY::de_number));
    }
    void carry_to(ENTITY* entity) const;
    void debug(std::FILE*) const {}
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_LINEFONT);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_LINEFONT : public iges_attrib<ATTRIB_PRAV_IGES_LINEFONT> {
public:
    using iges_attrib::iges_attrib;
    int line_font = 1;
    static constexpr auto fields()
    {
        return std::tuple(value_field("line_font", &ATTRIB_PRAV_IGES_LINEFONT::line_font));
    }
};

// Parameter ranges of a surface, in memory only. They go along with their entity.
template <class Self>
class iges_surface_range : public iges_attrib<Self> {
public:
    using iges_attrib<Self>::iges_attrib;
    QEBinterval u_range, v_range;                              // empty at first
    void carry_to(ENTITY* entity) const
    {
        auto* twin    = new Self(entity);                      // its owner's from now on
        twin->u_range = u_range;
        twin->v_range = v_range;
    }
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_TOLM_SURF_RANGE);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_TOLM_SURF_RANGE : public iges_surface_range<ATTRIB_PRAV_IGES_TOLM_SURF_RANGE> {
    using iges_surface_range::iges_surface_range;
};

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_SURF_RANGE);
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_SURF_RANGE : public iges_surface_range<ATTRIB_PRAV_IGES_SURF_RANGE> {
    using iges_surface_range::iges_surface_range;
};

enum IGES_SRF_MAPPING : int {};                                // codes pass through; 0 after a restore

EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_IGES_SRFMAP);                // in memory only; follows its entity as the kernel has it
class VORN_TOLM_EXPORT ATTRIB_PRAV_IGES_SRFMAP : public persisted_attrib<ATTRIB_PRAV_IGES_SRFMAP, ATTRIB_PRAV_IGES> {
public:
    IGES_SRF_MAPPING mapping;
    explicit ATTRIB_PRAV_IGES_SRFMAP(ENTITY* owner = nullptr, IGES_SRF_MAPPING kind = {})
        : persisted_attrib(owner), mapping(kind) {}
    void copy_own(ATTRIB_PRAV_IGES_SRFMAP const& from) { mapping = from.mapping; }
    void debug(std::FILE*) const {}
};
