#pragma once

#include <string>

class BODY;

// What is wrong with a body as its user sees it, a line each with what and where; empty for a sound one.
//
//     EXPECT_EQ(flawsOf(body), "");
//
// A body is sound when it hangs together, every edge leads from vertex to vertex over some length, lies on its faces and
// has its traces under it, and every face has an area, with its material where its loops and neighbours say. Distances
// count by the tolerance of the edge or vertex, without one by QEBresabs, so any unit and any kind of body will do.
std::string flawsOf(BODY* body);
