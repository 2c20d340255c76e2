#include "plan/mapedit/tools/TypedTransform.h"

AskTransform& askTransform() {
    static AskTransform ask;
    return ask;
}
