#pragma once

// Every entity that a test made, or left behind anywhere, is deleted when the test ends. Whoever makes sample bodies
// gets this without asking. Until then nothing is different: no block is open, and what is deleted is really gone.
bool delete_models_after_each_test();
