// "Beräkning": calculates the open property and shows what came of it.
#pragma once

void VisaBerakning();
