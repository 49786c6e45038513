#pragma once

#include <cstdio>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

// The outcome of a check speaks of the check; the list speaks of the model, and is null when nothing is wrong. The option
// "check_level" at 20 or more also looks for edges that lie off their faces, which takes longer.
//
// None of them asks whether a face's loops bound its region: a reversed loop, or a hole outside its border, is sound here.
// That is api_check_face_loops (modelling/loops.h), a face at a time.
class insanity_data : public kernel_object {                     // one thing that is wrong: a code of qebtolm_insanity_errmod
public:
    insanity_data(ENTITY*, int code);
    int     get_insane_id() const;
    ENTITY* get_entity() const;
private:
    ENTITY* m_entity;
    int     m_code;
};
class insanity_list : public kernel_object {                     // owns its data and the following entries
public:
    explicit insanity_list(insanity_data* = nullptr, insanity_list* next = nullptr, int = 0);
    ~insanity_list();
    insanity_list(insanity_list const&) = delete;
    insanity_list& operator=(insanity_list const&) = delete;
    insanity_data* data() const;                                 // null in an empty list
    insanity_list* next() const;
    void add(ENTITY*, int code);                                 // at the end; fills an empty first entry
    bool exist(int code) const;
    void make_entity_list(ENTITY_LIST*, int type) const;         // type 0 = errors
private:
    insanity_data* m_data;
    insanity_list* m_next;
    insanity_list* m_last;                                       // where the next one is added; not searched from the first
};
// What these hand out belongs to the caller.
outcome api_check_entity(ENTITY const*, insanity_list*& out, TolmOptions const* = nullptr);
outcome api_check_entity(ENTITY const*, ENTITY_LIST& problems, FILE* = nullptr, TolmOptions const* = nullptr);
outcome api_check_face(FACE*, check_status_list*& problems, TolmOptions const* = nullptr);
void    sg_check_coedge(COEDGE*, QEBtransf const*, insanity_list*);
insanity_list* sg_check_conical_face(FACE*);

class RenderingObject;                                           // diagnostic displays with empty bodies
void show_surface_errors(FACE*, RenderingObject*);
void show_curve_errors  (EDGE*, RenderingObject*, int, int colour);
void show_pcurve_errors (COEDGE*, RenderingObject*, int colour);
void show_text(char const*, QEBposition const&, int colour, RenderingObject*);

#pragma GCC visibility pop
