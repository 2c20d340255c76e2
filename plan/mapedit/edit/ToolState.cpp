#include "plan/mapedit/edit/ToolState.h"

ToolState& toolState() {
    static ToolState only;
    return only;
}
