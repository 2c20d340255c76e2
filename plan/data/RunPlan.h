// The whole program behind plan's main().
#pragma once

int RunPlan(int argc, char** argv, void (*addCommands)());
