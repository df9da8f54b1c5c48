#include <dlfcn.h>

#include <iostream>

// A program that opens the library as a plug-in and closes it again: its workers must not lose their code.
int main(int, char** arguments) {
    void* const library = dlopen(arguments[1], RTLD_NOW);
    if (library == nullptr) {
        std::cout << dlerror() << "\n";
        return 1;
    }
    dlclose(library);
    return dlopen(arguments[1], RTLD_NOW | RTLD_NOLOAD) != nullptr ? 0 : 1;
}
