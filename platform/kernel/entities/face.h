#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <tuple>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/chain.h"
#include "platform/kernel/entities/geometry_entities.h"

#pragma GCC visibility push(default)

using loop_type = int;                                      // 0 unknown, 1 periphery, 2 hole, 3 to 6 separation kinds

// The cached box of a face or an edge. It is forgotten after an undo: the box may have been that of the changed model.
class entity_box_container {
public:
    QEBbox const* get_ver_box() const;                      // null: none cached
    void set_box(ENTITY* owner = nullptr, QEBbox const* box = nullptr);     // copied; null drops the cached box
private:
    std::shared_ptr<QEBbox const> m_box;                    // apart: most entities never have one
    unsigned                      m_undo_count = 0;         // when it was set
};
using entity_ver_box_container = entity_box_container;

// What api_check_face_loops found of a sound face. It holds for as long as the face keeps its shape.
struct sound_face_loops {
    std::array<int, 5> counts;
    std::uint64_t      asked;                               // the moment
};

class SHELL;
class FACE;
class COEDGE;

// A ring of coedges that bounds a face, on its outside or round a hole.
ENTITY_CLASS(LOOP);
class LOOP : public detail::chain_entity<LOOP> {
public:
    LOOP() = default;
    explicit LOOP(COEDGE* start, LOOP* next = nullptr);     // becomes owner of the whole ring
    COEDGE* start() const { return m_start; }               void set_start(COEDGE* now, int = TRUE) { change(m_start, now); }
    FACE*   face() const { return m_face; }                 void set_face(FACE* now, int = TRUE) { change(m_face, now); }
    loop_type get_classification();                         // the stored one, else get_loop_type, which is then stored
    void      set_classification(loop_type);                // 0 forgets it
    void      reverse();                                    // reverse_loop
    ENTITY* owner() const override;
    void    lose() override;

    static constexpr auto fields()
    {
        return std::tuple(part_field("start", &LOOP::m_start), next_field("next", &LOOP::m_next),
                          link_field("face", &LOOP::m_face), value_field("classification", &LOOP::m_classification));
    }
private:
    COEDGE*   m_start          = nullptr;
    FACE*     m_face           = nullptr;
    loop_type m_classification = 0;
};

// A bounded piece of a surface. Without loops it is the whole surface; without a surface it can still be walked.
ENTITY_CLASS(FACE);
class FACE : public detail::chain_entity<FACE> {
public:
    FACE() = default;
    FACE(LOOP* first, FACE* next, SURFACE* surface, int sense);
    LOOP*    loop() const { return m_loop; }                void set_loop(LOOP* now, int = TRUE) { change(m_loop, now); }
    void     set_next(FACE*, int = TRUE);
    FACE*    next_face() const;                             // next()
    SHELL*   shell() const { return m_shell; }              void set_shell(SHELL* now, int = TRUE) { change(m_shell, now); }
    SURFACE* geometry() const { return m_surface; }         void set_geometry(SURFACE*, int = TRUE);
    int      sense() const { return m_sense; }              void set_sense(int, int = TRUE);    // 0 with the surface normal, 1 against
    int      sides() const { return m_sides; }              void set_sides(int now, int = TRUE) { change(m_sides, now); }          // 0 single-sided, 1 double-sided
    int      cont() const { return m_containment; }         void set_cont(int now, int = TRUE) { change(m_containment, now); }  // 0 both sides outside
    void     set_bound(QEBbox* box);                        // takes the heap box over; null: compute at the next request
    entity_box_container& boxes();
    std::optional<sound_face_loops>& sound_loops();         // none: they were never found sound
    ENTITY* owner() const override;
    void    lose() override;

    static constexpr auto fields()
    {
        return std::tuple(part_field("loop", &FACE::m_loop), next_field("next", &FACE::m_next), link_field("shell", &FACE::m_shell),
                          used_field("surface", &FACE::m_surface), value_field("sense", &FACE::m_sense),
                          value_field("sides", &FACE::m_sides), value_field("containment", &FACE::m_containment));
    }
private:
    LOOP*                m_loop        = nullptr;
    SHELL*               m_shell       = nullptr;
    SURFACE*             m_surface     = nullptr;
    int                  m_sense       = 0;
    int                  m_sides       = 0;
    int                  m_containment = 0;
    entity_box_container m_boxes;
    std::optional<sound_face_loops> m_sound_loops;
};

#pragma GCC visibility pop
