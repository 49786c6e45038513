#pragma once

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

class LUMP;
class BODY;

ENTITY_CLASS(WIRE);
class WIRE : public entity_class<WIRE, ENTITY> {
public:
    WIRE();
    explicit WIRE(COEDGE* first, WIRE* next = nullptr);
    COEDGE* coedge() const;                                 void set_coedge(COEDGE*, int = TRUE);
    WIRE*   next(PAT_NEXT_TYPE = 0) const;                  void set_next(WIRE*, int = TRUE);
    SHELL*  shell() const;                                  void set_shell(SHELL*, int = TRUE);         // null: hangs on the body
    BODY*   body() const;                                   void set_body(BODY*, int = TRUE);           // null: hangs on a shell
    ENTITY* owner() const override;                         // the one that is set
    void    lose() override;
};

ENTITY_CLASS(SHELL);
class SHELL : public entity_class<SHELL, ENTITY> {
public:
    SHELL();
    explicit SHELL(FACE* first, SHELL* next = nullptr);
    FACE*  face() const;                                    void set_face(FACE*, int = TRUE);
    FACE*  face_list() const;                               // the same
    FACE*  first_face() const;                              // the same
    FACE*  last_face() const;                               // noted, not searched: a new face goes behind it
    WIRE*  wire() const;                                    void set_wire(WIRE*, int = TRUE);
    SHELL* next(PAT_NEXT_TYPE = 0) const;                   void set_next(SHELL*, int = TRUE);
    LUMP*  lump() const;                                    void set_lump(LUMP*, int = TRUE);
    bool   is_closed() const;
    ENTITY* owner() const override;
    void    lose() override;
};

ENTITY_CLASS(LUMP);
class LUMP : public entity_class<LUMP, ENTITY> {
public:
    LUMP();
    explicit LUMP(SHELL* first, LUMP* next = nullptr);
    SHELL* shell() const;                                   void set_shell(SHELL*, int = TRUE);
    LUMP*  next(PAT_NEXT_TYPE = 0) const;                   void set_next(LUMP*, int = TRUE);
    BODY*  body() const;                                    void set_body(BODY*, int = TRUE);
    ENTITY* owner() const override;
    void    lose() override;
};

ENTITY_CLASS(BODY);
class BODY : public entity_class<BODY, ENTITY> {
public:
    BODY();
    explicit BODY(LUMP* first);
    explicit BODY(WIRE* first);                             // takes a loose wire as its own
    LUMP*      lump() const;                                void set_lump(LUMP*, int = TRUE);
    WIRE*      wire() const;                                void set_wire(WIRE*, int = TRUE);
    TRANSFORM* transform() const;                           void set_transform(TRANSFORM*, int = TRUE); // null: none
    void       lose() override;
};

#pragma GCC visibility pop
