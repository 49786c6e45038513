#pragma once

// What the program asked for and holds, in kilobytes, at the most since the last watchHeap(). It doesn't depend on the room that
// earlier runs left in the heap, as what the process has in memory does.
void   watchHeap();
double heapPeak();                                             // ends the watch
