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
#include <stdexcept>
#include <string>

#include "platform/framework/base/errors.h"
#include "platform/framework/documents/converter.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/runtime/history.h"
#include "platform/kernel/runtime/scope.h"

// What every host does: it finds the library's factories, and saves what came of a conversion.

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

// Writes another file beside it and renames that once it is whole, if the name is still free.
inline void save(ENTITY_LIST const& entities, fs::path const& result) {
    fs::path const part = result.parent_path() / (".convert-" + std::to_string(getpid()) + ".part");
    std::FILE* const file = std::fopen(part.c_str(), "wx");
    if (!file) fail(result, std::strerror(errno));
    scope_exit const cleanUp([&] { std::remove(part.c_str()); });
    errno = 0;
    bool isWritten = api_save_entity_list(file, 1, entities).ok() && fsync(fileno(file)) == 0;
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
