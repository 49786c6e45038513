#pragma once

#include <cstdio>
#include <string>
#include <string_view>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

class FileInfo;

// Models as files. What is saved is the listed entities and everything that they reach; restoring adds the listed ones, in
// their order, and a damaged file adds nothing. Files are text, whatever `text` says, and several models may follow one
// another in one: each call of restore_model reads the next. Lines may end as on any system.
outcome api_save_entity_list(std::FILE* file, int text, ENTITY_LIST const& entities, TolmOptions const* = nullptr);
void    save_entity_on_file(std::FILE* file, ENTITY* entity, int text = 1);     // that entity and all it reaches; quiet
outcome restore_model(std::FILE* file, ENTITY_LIST& entities, FileInfo* origin = nullptr);     // origin: what the file says

std::string model_text(ENTITY_LIST const& entities);                            // the same in memory
outcome     restore_model_text(std::string_view text, ENTITY_LIST& entities);
std::string record_text(ENTITY const* entity);                                  // for tests, one record
ENTITY*     restore_record(std::string_view line);

#pragma GCC visibility pop
