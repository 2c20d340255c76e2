// "pcSKOG": the open property goes into that program's own tables, with its map beside them. The support library writes
// the tables, the map program the map.
#pragma once

namespace pcskog {

// Asks for the property whose settings the new one gets, and says how it went.
void ExportToPcSkog();

} // namespace pcskog
