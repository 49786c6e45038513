#pragma once

#include <string>

class ENTITY;

// What a message to the user calls an entity: its kind, and the name that the source gave it.
//
//     VORNWarningEvent::Fire("%s has no face left and was dropped", ko_name_of(body).c_str());  // The body "Bracket" has ...
std::string ko_name_of(ENTITY const* entity);
