// Turns map objects into exchange objects: lines at their gaps, areas with their holes, points, texts in parts, and
// what the symbology draws as lines. Names and attributes are the caller's.
#pragma once

#include "maplib/draw/MapText.h"
#include "maplib/store/MapObjects.h"
#include "rivycmd/exchange/export/ExportJob.h"
#include "rivycmd/exchange/export/MapPlaces.h"

class ObjectsOut {
public:
    using Take = std::function<void(ExchangeObject& object)>;
    ObjectsOut(const ExportJob& job, Take take) : job_(job), take_(std::move(take)) {}

    // Objects that share one attribute record and code go out as one, where their kind allows it.
    void lines(int code, const std::vector<const Line*>& lines);
    void areas(int code, const std::vector<const Area*>& areas);
    void point(int code, const PointObject& point);
    void text(ObjectType type, int code, const TextGroup& group);
    // All points or texts of a code as the strokes that draw them.
    void strokes(ObjectType type, int code);

private:
    void begin(ObjectType type, ObjectType source, int code);
    ExchangeObject::Part& part(); // the next one, empty
    void give();
    void pieces(const Line& line, int code);
    // `group`: what the register calls it.
    void placement(const MapText& text, const QString& group);
    void textParts(const MapText& text, const QString& group);
    void symbols(const MapText& text, const QString& group);

    const ExportJob& job_;
    const Take take_;
    const MapPlaces place_;
    ExchangeObject object_; // one for all, so that its memory is used again
    std::size_t used_ = 0;  // parts of it
    QByteArray key_;        // of the texts that are going out
};
