/* Prices a stand through the library alone: "diameter volume" of a spruce stand. Arguments: the library, the program
   folder. Exit code 0 when every call answered as it should. */
#include <dlfcn.h>
#include <stdio.h>
#include <string.h>

int main(int count, char** arguments) {
    void* library = count > 2 ? dlopen(arguments[1], RTLD_NOW) : 0;
    if (!library) {
        fprintf(stderr, "%s\n", dlerror());
        return 2;
    }
    int (*set_paths)(const char*, const char*, const char*, const char*) = dlsym(library, "SetPaths");
    int (*log)(int, const char*) = dlsym(library, "DBGMessage");
    double (*diameter)(void*, double, const char*, double, int) = dlsym(library, "FixaDiam");
    const char* (*alias)(int) = dlsym(library, "hrQueryAlias");
    if (!set_paths || !log || !diameter || !alias)
        return 3;
    set_paths(arguments[2], arguments[2], "Ekbacken", "AV22024.btr");
    log(0, "hello from C");
    printf("%.0f %s\n", diameter(0, 60, "G28", 8.9, 1), alias(1));
    return strcmp(alias(1), "KVCUT") || alias(9) ? 1 : 0;
}
