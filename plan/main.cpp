#include "plan/data/RunPlan.h"

void addRoomCommands(); // made by CMake from the rooms that are there

int main(int argc, char** argv) {
    return RunPlan(argc, argv, addRoomCommands);
}
