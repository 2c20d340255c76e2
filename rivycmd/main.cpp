#include "platform/base/Memory.h"
#include "rivycmd/cmd/window/RunRivyCmd.h"

void addRoomRuns(); // made by CMake from the rooms that are there

int main(int argc, char** argv) {
    Memory::forOneJob();
    return RunRivyCmd(argc, argv, addRoomRuns);
}
