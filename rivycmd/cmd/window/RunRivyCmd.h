// The whole program behind rivycmd's main().
#pragma once

int RunRivyCmd(int argc, char** argv, void (*addRuns)());
