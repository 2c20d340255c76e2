// What the check functions are told by their parameter strings. One set belongs to a run; a function keeps what a
// string does not say. Lengths in m are on the ground, in mm on the map.
#pragma once

#include "maplib/definitions/Extent.h"
#include "maplib/geom/Projection.h"
#include "maplib/geometry/AreaFromPoint.h"
#include "maplib/store/Filtrera.h"

#include <QString>

struct CheckParameters {
    bool lengths = false; // KOLLAOBJEKT also sums lengths and areas

    struct {
        double length = 0, area = 0; // mm, mm²; 0: of any size
    } limits;                        // TABORTOBJEKT, BYTAOBJEKT

    struct {
        double endDistance = 2;    // m, how near a line must come to a line's end
        double vertexDistance = 1; // m, how near a node must be to be taken in place of a new one
        double stubLength = 3;     // m
        bool storeConnections = false;
        int markPoint = -1; // code of the points that mark dangling nodes; -1: the action file
    } topology;             // DELA, DING_NOD, RENSA_STUMPAR

    struct {
        bool connect = false; // bridge gaps; else lengthen both ends to where they cross
        double tolerance = 1; // m
    } join;                   // SLASAMLINJER

    struct {
        TFilterPara filter;
        int smoothing = 0; // 0 none, 1 arcs, 2 splines
    } filter;              // FILTRERA

    YtPunkt::Parameters areaFromPoint; // PUNKTTILLYTA

    bool duplicatesAmongAll = false; // RENSADUBBLETTER
    double overlapTolerance = 0;     // mm, RENSA_OVERLAPP

    struct {
        bool clearFirst = false;
        double distance = 0; // mm
    } outlines;              // YTA_TILL_LINJE

    struct {
        bool affine = true;
        TTransformPara affinity; // internal units
        TProjektion target;
    } transformation; // TRANSFORMERA, PROJEKTION

    struct {
        int clear = 0; // 0 the whole store, 1 the selected codes, 2 nothing
        QString folder, map, sheet;
        TUtbredning clip;
    } other; // LASIN

    struct {
        int from = 0, to = 0;
        double distance = 1; // mm
        bool bothSides = true, deleteSource = true;
    } parallel; // PARALINJER

    struct {
        int from = 0, to = 0;
        double length = 1; // mm
        bool last = true, fifth = false;
    } ticks; // TVARSTRECK

    struct {
        int code = 0;
        double east = 0, north = 0; // mm
        double turn = 0;            // degrees clockwise
    } move;                         // FLYTT_VRID_PKT

    struct {
        QChar from = u'1', to = u'D';
    } alignment; // ANDRA_TEXTLAGE

    struct {
        int among = 0;        // 0 map texts, 1 register texts, 2 register texts with map texts
        double distance = 30; // mm
        int point = 0, emptyPoint = 1;
    } sameTexts; // TEXT_DUBBLETTER

    struct Side {
        int type = 0; // 0 points, 1 texts, 2 symbols
        int code = 0;
        QString text;
    };
    struct {
        Side from, to{1, 0, {}};
    } exchange; // BYTA_PUNKT_TEXT

    struct {
        int line = 1, point = 1;
        double positive = 1, negative = 1; // mm
        bool alongTurn = true, turnAsLine = false, straight = false, rightAngles = false;
    } snap; // SNAPPA_PUNKTER

    struct {
        bool onlyWithout = true;
        QString selection = QStringLiteral("P0"), values = QStringLiteral("1");
    } attributes; // SET_ATTRIBUT
};
