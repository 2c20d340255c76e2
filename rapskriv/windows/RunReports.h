// The report printer: "rapskriv", started by plan without arguments.
#pragma once

int RunReports(int argc, char** argv);
