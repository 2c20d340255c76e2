// Areas of an exported map and stands in pcSKOG get the same numbers, by which its map viewer finds one from the other.
#pragma once

// For the property of the last export, with its map in the map folder. False when the user has been told why not.
bool LinkMapToStands();
