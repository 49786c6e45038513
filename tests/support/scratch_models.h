#pragma once

// Every entity that a test made, or left behind anywhere, is deleted when the test ends. Whoever makes sample bodies
// gets this without asking; a test then sees one more open undo record below its own.
bool delete_models_after_each_test();
