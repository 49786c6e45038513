#pragma once

#include "platform/kernel/entities/entity_list.h"

#pragma GCC visibility push(default)

// Fills itself, while it lives, with the collections that lose their last member on its thread. Some may be dead by then.
class emptied_collections : public ENTITY_LIST {
public:
    emptied_collections();
    ~emptied_collections();
    emptied_collections(emptied_collections const&) = delete;
    emptied_collections& operator=(emptied_collections const&) = delete;
private:
    emptied_collections* m_outer;
};

#pragma GCC visibility pop
