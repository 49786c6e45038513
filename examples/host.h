#pragma once

#include <dlfcn.h>
#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <functional>
#include <iostream>
#include <memory>
#include <stdexcept>
#include <string>

#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/units.h"
#include "platform/framework/documents/converter.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/history.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/scope.h"

// What every host does: it finds the library's factories, reads models and saves what came of a conversion.

namespace fs = std::filesystem;

[[noreturn]] inline void fail(fs::path const& file, std::string const& why) {
    throw std::runtime_error(file.string() + ": " + why);
}

inline void* load(char const* libraryFile) {
    void* const library = dlopen(libraryFile, RTLD_NOW);
    if (!library) throw std::runtime_error(dlerror());
    return library;
}

template <class Base, class Side>
std::function<Base*(VORNDocument*)> factoryIn(void* library, char const* name) {
    void* const function = dlsym(library, name);
    if (!function) throw std::runtime_error(dlerror());
    return vornFactory<Base>(reinterpret_cast<long (*)(VORNDocument*, Side**)>(function));
}

using Document = VORNHandleOf<VORNTolmDocument>;

inline Document readModel(fs::path const& path) {
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> const file(std::fopen(path.c_str(), "r"), std::fclose);
    if (!file) fail(path, std::strerror(errno));
    ENTITY_LIST entities;
    FileInfo origin;
    outcome const read = restore_model(file.get(), entities, &origin);
    Document const document(new VORNTolmDocument);
    document->AppendNativeEntityList(&entities); // deletes them when it goes
    if (!read.ok()) fail(path, read.info() ? read.info()->text : message_text(read.error_number()));
    if (std::getc(file.get()) != EOF) fail(path, "something follows the model");

    // Of a unit that the framework doesn't know, neither document is told: lengths and unit stay as they are.
    VORNUnit unit = VORNUnitNone;
    if (GetVORNUnit(0.001 * origin.units(), unit).IsSuccess()) document->SetUnit(unit);
    return document;
}

// The kernel keeps what a conversion deletes, a multiple of the model. A host that goes on converting frees it after each
// one, when nobody names its entities any more: once converter, documents and representations are gone.
inline void forgetTheDead() { get_default_stream(true)->prune(); }

// Asked first, so that nobody waits in vain. What changes until the end costs no file either: save() sees it.
inline void expectRoomFor(fs::path const& result) {
    std::error_code error;
    if (fs::exists(fs::symlink_status(result, error))) fail(result, "exists already, nothing is written over it");
    if (!result.has_filename()) fail(result, "names no file");
    fs::path const folder = result.has_parent_path() ? result.parent_path() : ".";
    if (access((folder / "").c_str(), W_OK | X_OK) != 0) fail(folder, std::strerror(errno));
}

// Model files say in which unit their lengths are, if anybody knows it.
inline void tellUnit(VORNDocument& document) {
    VORNUnit unit = VORNUnitNone;
    Gk_Unit length;
    if (!document.GetUnit(unit).IsSuccess() || !GetGkUnitFromVORNUnit(unit, length).IsSuccess()) return;
    FileInfo origin;
    origin.set_units(length);
    constexpr int onlyUnits = 2;
    api_set_file_info(onlyUnits, origin);
}

// Writes another file beside it and renames that once it is whole, if the name is still free.
inline void save(VORNTolmDocument& document, fs::path const& result) {
    ENTITY_LIST* entities = nullptr;
    document.GetNativeEntityList(entities);
    tellUnit(document);
    fs::path const part = result.parent_path() / (".convert-" + std::to_string(getpid()) + ".part");
    std::FILE* const file = std::fopen(part.c_str(), "wx");
    if (!file) fail(result, std::strerror(errno));
    scope_exit const cleanUp([&] { std::remove(part.c_str()); });
    errno = 0;
    bool isWritten = api_save_entity_list(file, 1, *entities).ok() && fsync(fileno(file)) == 0;
    int const error = errno;
    isWritten &= std::fclose(file) == 0;
    if (!isWritten) fail(result, error ? std::strerror(error) : "the model could not be written");
    VORNCallbackShared::IsAborted(); // throws when the user cancelled
    bool const isNamed = renameat2(AT_FDCWD, part.c_str(), AT_FDCWD, result.c_str(), RENAME_NOREPLACE) == 0 ||
                         (errno == EINVAL && link(part.c_str(), result.c_str()) == 0); // as some file systems want it
    if (!isNamed) fail(result, std::strerror(errno));
}

// The frame of a program: its work answers the exit code, an error ends in one line that says why. Signals that end programs
// cancel the conversion first, and a full disk is an error like any other, so no half-written file is left behind.
inline volatile std::sig_atomic_t cancelledBy = 0;

inline int runProgram(char const* name, std::function<int()> const& work) {
    for (int const signal : {SIGHUP, SIGINT, SIGTERM}) {
        if (std::signal(signal, SIG_IGN) == SIG_IGN) continue; // as `nohup` wants it
        struct sigaction action {};
        action.sa_handler = [](int received) {
            cancelledBy = received;
            VORNCallbackShared::RequestAbort();
        };
        sigaction(signal, &action, nullptr);                   // ends a read that waits, too
    }
    std::signal(SIGXFSZ, SIG_IGN);                             // where a file may not grow
    try {
        return work();
    } catch (std::exception const& error) {
        std::cerr << name << ": " << (cancelledBy ? "cancelled, nothing was written" : error.what()) << '\n';
        return cancelledBy ? 128 + cancelledBy : 1;
    }
}
