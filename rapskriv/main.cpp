#include "rapskriv/windows/RunReports.h"

int main(int argc, char** argv) {
    return RunReports(argc, argv);
}
