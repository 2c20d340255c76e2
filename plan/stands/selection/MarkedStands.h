// The list of marked stands: a row each with what tells them apart, the key in the hidden first column.
#pragma once

#include "common/StandKey.h"
#include "plan/data/property/PlanSession.h"

#include <QSet>
#include <QTableWidget>

class MarkedStands : public QTableWidget {
    Q_OBJECT
public:
    explicit MarkedStands(QWidget* parent = nullptr);

    void setStands(const QStringList& keys); // 64 characters each
    void add(const StandKey& key);           // makes its row the current one when it is there already
    void removeCurrent();
    void clearStands();
    QStringList keys() const; // in the order of the rows
    StandKey current() const; // blank: none

    double area() const { return area_; }     // hectares of all marked stands
    double volume() const { return volume_; } // m3sk

Q_SIGNALS:
    void changed();

private:
    void append(const StandKey& key, class RegisterWalk& stands);
    QSet<StandKey> marked_;
    double area_ = 0, volume_ = 0;
};
