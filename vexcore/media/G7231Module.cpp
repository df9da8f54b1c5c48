/*
 * Finds the G.723.1 module next to the running binary and gets its table of functions from one
 * exported entry.
 */
#include "vexcore/media/G7231Module.h"

#include <dlfcn.h>

#include <string>

#include "base/log/DebugPrinter.h"

namespace vexcore {

const G7231Module* G7231Module::load() {
    // Runs once, even with several threads; a failure is kept too, so a module installed later
    // isn't noticed. The library stays open because the table comes from it.
    static const G7231Module* const module = []() -> const G7231Module* {
        // The module lies beside the library, or program, that holds this function.
        Dl_info self{};
        if (dladdr(reinterpret_cast<const void*>(&G7231Module::load), &self) == 0) return nullptr;
        std::string path = self.dli_fname;
        // Without a slash rfind gives npos, and npos + 1 is 0: the path becomes empty.
        path.resize(path.rfind('/') + 1);
        void* library = dlopen((path + "libvexcore-g7231.so").c_str(), RTLD_NOW | RTLD_LOCAL);
        void* entry = library == nullptr ? nullptr : dlsym(library, Entry);
        if (entry != nullptr) return reinterpret_cast<const G7231Module* (*)()>(entry)();
        quenor::DebugPrinter::print(1, "no G.723.1: %s\n", dlerror());
        return nullptr;
    }();
    return module;
}

}  // namespace vexcore
