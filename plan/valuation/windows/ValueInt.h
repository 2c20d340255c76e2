// The way into the valuation from the main window.
#pragma once

namespace ValueInt {
void Visa(); // modal, on the open property
}
