// "Omnumrering": builds the table of new stand numbers, lets it be corrected, and carries it out.
#pragma once

void VisaOmnumrering();
// From the property window, when stand numbers are to be shown another way (AVTTYP): with the method that gives such
// numbers.
void VisaOmnumreringMedMetod(int avtTyp);
