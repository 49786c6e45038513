#pragma once

#include <tuple>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/chain.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

class LUMP;
class BODY;

// Edges without faces, joined at their vertices. It hangs on a shell or, loose, on the body itself.
ENTITY_CLASS(WIRE);
class WIRE : public detail::chain_entity<WIRE> {
public:
    WIRE() = default;
    explicit WIRE(COEDGE* first, WIRE* next = nullptr);
    COEDGE* coedge() const { return m_coedge; }             void set_coedge(COEDGE* now, int = TRUE) { change(m_coedge, now); }
    SHELL*  shell() const { return m_shell; }               void set_shell(SHELL* now, int = TRUE) { change(m_shell, now); }     // null: hangs on the body
    BODY*   body() const { return m_body; }                 void set_body(BODY* now, int = TRUE) { change(m_body, now); }        // null: hangs on a shell
    ENTITY* owner() const override;                         // the one that is set
    void    lose() override;

    static constexpr auto fields()
    {
        return std::tuple(part_field("coedge", &WIRE::m_coedge), next_field("next", &WIRE::m_next),
                          link_field("shell", &WIRE::m_shell), link_field("body", &WIRE::m_body));
    }
private:
    COEDGE* m_coedge = nullptr;
    SHELL*  m_shell  = nullptr;
    BODY*   m_body   = nullptr;
};

// Faces that hang together.
ENTITY_CLASS(SHELL);
class SHELL : public detail::chain_entity<SHELL> {
public:
    SHELL() = default;
    explicit SHELL(FACE* first, SHELL* next = nullptr);
    FACE*  face() const { return m_face; }                  void set_face(FACE*, int = TRUE);
    FACE*  face_list() const { return m_face; }             // the same
    FACE*  first_face() const { return m_face; }            // the same
    FACE*  last_face() const;                               // noted, not searched: a new face goes behind it
    WIRE*  wire() const { return m_wire; }                  void set_wire(WIRE* now, int = TRUE) { change(m_wire, now); }
    LUMP*  lump() const { return m_lump; }                  void set_lump(LUMP* now, int = TRUE) { change(m_lump, now); }
    bool   is_closed() const;                               // faces without a free border; false for wires alone
    ENTITY* owner() const override;
    void    lose() override;

    static constexpr auto fields()
    {
        return std::tuple(part_field("face", &SHELL::m_face), part_field("wire", &SHELL::m_wire), next_field("next", &SHELL::m_next),
                          link_field("lump", &SHELL::m_lump));
    }
protected:
    void empty_links() override;
private:
    friend class FACE;                                      // keeps the note up to date
    FACE* m_face       = nullptr;
    FACE* m_known_last = nullptr;                           // near the end of the chain: last_face() goes on from there
    WIRE* m_wire       = nullptr;
    LUMP* m_lump       = nullptr;
};

// One connected piece of a body: its outer shell and those of its voids.
ENTITY_CLASS(LUMP);
class LUMP : public detail::chain_entity<LUMP> {
public:
    LUMP() = default;
    explicit LUMP(SHELL* first, LUMP* next = nullptr);
    SHELL* shell() const { return m_shell; }                void set_shell(SHELL* now, int = TRUE) { change(m_shell, now); }
    BODY*  body() const { return m_body; }                  void set_body(BODY* now, int = TRUE) { change(m_body, now); }
    ENTITY* owner() const override;
    void    lose() override;

    static constexpr auto fields()
    {
        return std::tuple(part_field("shell", &LUMP::m_shell), next_field("next", &LUMP::m_next), link_field("body", &LUMP::m_body));
    }
private:
    SHELL* m_shell = nullptr;
    BODY*  m_body  = nullptr;
};

// The top of a model, with a placement of its own.
ENTITY_CLASS(BODY);
class BODY : public entity_class<BODY, ENTITY> {
public:
    BODY() = default;
    explicit BODY(LUMP* first);
    explicit BODY(WIRE* first);                             // takes a loose wire as its own
    LUMP*      lump() const { return m_lump; }              void set_lump(LUMP* now, int = TRUE) { change(m_lump, now); }
    WIRE*      wire() const { return m_wire; }              void set_wire(WIRE* now, int = TRUE) { change(m_wire, now); }
    TRANSFORM* transform() const { return m_transform; }    void set_transform(TRANSFORM* now, int = TRUE) { change(m_transform, now); }   // null: none
    void       lose() override;
    int        apply_transform(QEBtransf const&, ENTITY_LIST& done, int, int) override;     // composes into the transform

    static constexpr auto fields()
    {
        return std::tuple(part_field("lump", &BODY::m_lump), part_field("wire", &BODY::m_wire), part_field("transform", &BODY::m_transform));
    }
private:
    LUMP*      m_lump      = nullptr;
    WIRE*      m_wire      = nullptr;
    TRANSFORM* m_transform = nullptr;
};

#pragma GCC visibility pop
