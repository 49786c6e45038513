#pragma once

#include <optional>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/geometry_entities.h"

#pragma GCC visibility push(default)

using loop_type = int;                                      // 0 unknown, 1 periphery, 2 hole, 3 to 6 separation kinds

class entity_box_container {
public:
    QEBbox const* get_ver_box() const;                      // null: none cached
    void set_box(ENTITY* owner = nullptr, QEBbox const* box = nullptr);     // copied; null drops the cached box
private:
    std::optional<QEBbox> m_box;
};
using entity_ver_box_container = entity_box_container;

class SHELL;
class FACE;
class COEDGE;

ENTITY_CLASS(LOOP);
class LOOP : public entity_class<LOOP, ENTITY> {
public:
    LOOP();
    explicit LOOP(COEDGE* start, LOOP* next = nullptr);     // becomes owner of the whole ring
    COEDGE* start() const;                                  void set_start(COEDGE*, int = TRUE);
    LOOP*   next(PAT_NEXT_TYPE = 0) const;                  void set_next(LOOP*, int = TRUE);
    FACE*   face() const;                                   void set_face(FACE*, int = TRUE);
    loop_type get_classification();                         // the stored one, else get_loop_type, which is then stored
    void      set_classification(loop_type);                // 0 forgets it
    void      reverse();                                    // reverse_loop
    ENTITY* owner() const override;
    void    lose() override;
};

ENTITY_CLASS(FACE);
class FACE : public entity_class<FACE, ENTITY> {
public:
    FACE();
    FACE(LOOP* first, FACE* next, SURFACE* surface, int sense);
    LOOP*    loop() const;                                  void set_loop(LOOP*, int = TRUE);
    FACE*    next(PAT_NEXT_TYPE = 0) const;                 void set_next(FACE*, int = TRUE);
    FACE*    next_face() const;                             // the same
    SHELL*   shell() const;                                 void set_shell(SHELL*, int = TRUE);
    SURFACE* geometry() const;                              void set_geometry(SURFACE*, int = TRUE);
    int      sense() const;                                 void set_sense(int, int = TRUE);    // 0 with the surface normal, 1 against
    int      sides() const;                                 void set_sides(int, int = TRUE);    // 0 single-sided, 1 double-sided
    int      cont() const;                                  void set_cont(int, int = TRUE);     // 0 both sides outside
    void     set_bound(QEBbox* box);                        // takes the heap box over; null: compute at the next request
    entity_box_container& boxes();
    ENTITY* owner() const override;
    void    lose() override;
};

#pragma GCC visibility pop
