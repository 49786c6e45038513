#pragma once

#include <memory>

struct QEBpar_pos;
class spline;

// A surface that closes without a period ends at its seam, and nothing on it can run across. So where a face has its own seam
// elsewhere, the surface has to open there.
//
// A copy of the same shape and normals that begins and ends at uv, in each direction that closes so. Null: none does.
std::unique_ptr<spline> openedAt(spline const& shape, QEBpar_pos const& uv);
