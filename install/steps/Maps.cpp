#include "install/Builder.h"

void Steps::maps(const Place&) {}
