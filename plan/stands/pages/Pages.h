// The pages of the stand window and what else its subjects need there.
#pragma once

#include <vector>

class StandPart;
class TFormMdiFplAvd;

std::vector<StandPart*> makePages(TFormMdiFplAvd& window);
