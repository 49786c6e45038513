/*
 * Exports one function that takes nothing and returns nothing.
 */
#pragma once

#pragma GCC visibility push(default)

void vornResetBase();

#pragma GCC visibility pop
