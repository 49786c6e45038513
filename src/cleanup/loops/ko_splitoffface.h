#pragma once

class FACE;

// A new face beside this one, for loops that leave it. It has the same surface, sense, sides and attributes, and joins
// the shell as its last face, unless it is to stay free.
FACE* ko_split_off_face(FACE* face, bool joinShell);
