// The keys that a GTD file can have. Keys of one number mean the same; `kind` says what their values are.
#pragma once

struct RGTDKey {
    int number;
    const char* key;
    int kind;
};

inline constexpr RGTDKey gtdKeys[] = {
    {0, "APPLIK", 0},       {0, "APPLIKATION", 0}, {1, "REM", 1},           {2, "VER", 0},
    {3, "IDTYP", 0},        {4, "ANTOBJ", 2},      {5, "FORMAN", 0},        {10, "OBJEKT", 4},
    {14, "SKIFTE", 20},     {15, "TRADSLAG", 10},  {16, "AGOSLAGSKOD", 10}, {17, "BESKRIVNINGSKOD", 10},
    {18, "ATGARDSKOD", 10}, {19, "BIOTOPER", 10},  {20, "AGARE", 0},        {30, "LAN", 16},
    {31, "KOMMUN", 17},     {32, "SOCKEN", 18},    {33, "DISTRIKT", 19},    {34, "PRITYP", 2},
    {35, "BASAR", 2},       {40, "FASTIGHET", 0},  {60, "ADR1", 0},         {80, "ADR2", 0},
    {100, "POSTNR", 0},     {120, "POSTORT", 0},   {130, "EMAIL", 0},       {130, "EPOST", 0},
    {140, "TELE", 14},      {160, "DATUM", 0},     {162, "INDELDATUM", 0},  {164, "AJOURDATUM", 0},
    {180, "AREAL", 3},      {220, "H100", 0},      {240, "HKL", 0},         {250, "MKL", 0},
    {254, "NATURAREAL", 3}, {255, "NKL", 2},       {255, "NATURKLASS", 2},  {256, "NATURPOANG", 2},
    {257, "NATURANDEL", 2}, {258, "NATURNY", 2},   {259, "NATURTYP", 2},    {260, "VOLYMHA", 6},
    {262, "VOLYM", 6},      {263, "TILLVAXT", 3},  {264, "MEDELSTAM", 6},   {270, "AGE", 5},
    {270, "ALDER", 5},      {280, "ANDEL", 5},     {280, "TSLANDEL", 5},    {300, "DIAMDA", 6},
    {320, "DIAMDG", 6},     {340, "DIAMDGV", 6},   {360, "HOJDHGV", 6},     {360, "HEIGHTHGV", 6},
    {360, "HIGHTHGV", 6},   {370, "HOJDHG", 6},    {370, "HEIGHTHG", 6},    {370, "HIGHTHG", 6},
    {380, "HOJDOH", 6},     {380, "HEIGHTOH", 6},  {380, "HIGHTOH", 6},     {382, "H25", 6},
    {400, "GRUNDYTAHA", 6}, {402, "GRUNDTOT", 6},  {420, "STAMMARHA", 5},   {422, "STAMMAR", 5},
    {440, "BESK", 2},       {490, "AGOSLAG", 0},   {501, "ATGARD", 13},     {520, "PRICKLIST", 7},
    {540, "PROVTRAD", 8},   {560, "TAXMETOD", 2},  {580, "CIRKAREA", 2},    {590, "AVDRAG", 11},
    {600, "ANTCIRK", 2},    {610, "KLAVTRAD", 9},  {620, "FRITEXT", 10},    {630, "HOJDOHAV", 2},
    {631, "X", 12},         {632, "Y", 12},        {633, "GISID", 12},      {640, "FUKT", 2},
    {644, "YTSTRUK", 2},    {644, "YTSTRUKT", 2},  {646, "LUTNING", 2},     {646, "LUTN", 2},
    {648, "GRUND", 2},      {650, "SKOGSTYP", 2},  {651, "M3SKTYP", 2},     {652, "AREALTYP", 2},
    {660, "JORDART", 2},    {670, "BIOTOP", 15},   {680, "HANSYN", 2},      {681, "NATURA2000", 2},
    {690, "LOVDOM", 2},     {800, "KUBFUNK", 5},   {810, "HOJDFUNK", 5},    {820, "BARKFUNK", 5}};
