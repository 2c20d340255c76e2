// Each register's layout is one list of lines, from which both the packed struct and the field table come:
//
//     F(type, NAME, "label", decimals, width)            one field; decimals and width may be left out
//     A(type, NAME, [6], "NAME#", "label #", ...)        a family NAME[0] to NAME[5]: the fields NAME1 to NAME6
//     A(type, NAME, [3][5], "NAME#", "label #", ...)     NAME[0][0] to NAME[2][4]: NAME11 to NAME35
//
// Registers hold these bytes, so a field keeps its place for ever. A new one comes last and takes its room from RESERV.
#pragma once

#include "platform/registers/Definition.h"
#include "platform/registers/RecordTypes.h"

#define RECORD_MEMBER(type, name, ...) type name;
#define RECORD_FAMILY(type, name, dimensions, ...) type name dimensions;
// Inside #pragma pack(push, 1) ... pack(pop).
#define RECORD_STRUCT(Row, LIST)                                                                                       \
    struct Row {                                                                                                       \
        LIST(RECORD_MEMBER, RECORD_FAMILY)                                                                             \
        static const RecordDefinition& definition();                                                                   \
    };
