// "Egenskaper för fastigheten": the open property's row of the property register and the settings around it.
#pragma once

// True after "Spara" when the property has taken up or given up a code register of its own.
bool VisaFastighetsEgenskaper();
