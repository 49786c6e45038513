#pragma once

#include <functional>

class ENTITY;

#pragma GCC visibility push(default)

// Someone outside the model who refers to its entities. The kernel tells him whenever it tells attributes that an entity
// takes the place of another, or that a piece is split off. He answers how to take his own change back, in case the kernel
// undoes its own; nothing, if he made none.
class entity_follower {
public:
    using take_back = std::function<void()>;
    virtual take_back merged(ENTITY* kept, ENTITY* lost) = 0;
    virtual take_back split(ENTITY* old, ENTITY* piece) = 0;
protected:
    ~entity_follower() = default;
};

void follow_entities(entity_follower* follower);   // one for the process, on any thread; null: nobody
void tell_follower(ENTITY* kept, ENTITY* lost);    // of a replacement that no attributes hear of

#pragma GCC visibility pop
