// Asks whether a recorded harvest is to be taken from the stand's volume. Areas in hectares, volumes in m3sk.
#pragma once

bool FragaUppdateraVolym(double productiveArea, double totalVolume, double historyArea, double historyVolume);
