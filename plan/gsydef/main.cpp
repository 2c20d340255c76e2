#include "plan/gsydef/Gsydef.h"

int main(int argc, char** argv) {
    return RunGsydef(argc, argv);
}
