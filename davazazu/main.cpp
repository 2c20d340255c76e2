#include "davazazu/Analys.h"

int main(int argc, char** argv) {
    return RunAnalys(argc, argv);
}
