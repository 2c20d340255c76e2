// Where the rings of a polygon cross horizontal lines y = 0, 1, 2, ...: the ground of fills, hatches and areas measured
// by rows. Two polygons that share an edge get the same crossing from it, and a row through a node counts one of the
// two edges that meet there, so that neighbours neither overlap nor leave a gap.
#pragma once

#include <QPointF>
#include <QtGlobal>
#include <algorithm>
#include <cmath>
#include <vector>

class ScanLines {
public:
    void clear() { edges_.clear(); }
    void add(QPointF a, QPointF b) {
        if (a.y() > b.y())
            std::swap(a, b);
        if (a.y() < b.y()) // a level edge crosses nothing
            edges_.push_back({a, b});
    }
    void addRing(const std::vector<QPointF>& ring) {
        for (size_t i = 0; i < ring.size(); ++i)
            add(ring[i], ring[i + 1 < ring.size() ? i + 1 : 0]);
    }
    double crossings() const { // how many there are in all, about
        double sum = 0;
        for (const Edge& e : edges_)
            sum += e.b.y() - e.a.y();
        return sum;
    }

    // visit(y, const double* first, const double* last) for every row of top..bottom with crossings, sorted; they come
    // in pairs, where the polygon begins and ends.
    template <class Visit> void rows(qint32 top, qint32 bottom, Visit visit) {
        const qint64 count = qint64(bottom) - top + 1;
        auto rowsOf = [&](const Edge& e) {
            const double from = std::clamp(std::ceil(e.a.y()) - top, 0.0, double(count));
            const double to = std::clamp(std::ceil(e.b.y()) - top, 0.0, double(count));
            return std::pair(qint64(from), qint64(to)); // the last one not included
        };
        qint64 first = count, last = -1;
        for (const Edge& e : edges_) {
            const auto [from, to] = rowsOf(e);
            if (from < to) {
                first = std::min(first, from);
                last = std::max(last, to - 1);
            }
        }
        if (first > last)
            return;
        // Counted, laid out row by row in one array, filled in.
        ends_.assign(size_t(last - first) + 2, 0);
        for (const Edge& e : edges_) {
            const auto [from, to] = rowsOf(e);
            for (qint64 row = from; row < to; ++row)
                ++ends_[size_t(row - first) + 1];
        }
        for (size_t i = 1; i < ends_.size(); ++i)
            ends_[i] += ends_[i - 1];
        xs_.resize(ends_.back());
        for (const Edge& e : edges_) {
            const auto [from, to] = rowsOf(e);
            const double slope = (e.b.x() - e.a.x()) / (e.b.y() - e.a.y());
            for (qint64 row = from; row < to; ++row)
                xs_[ends_[size_t(row - first)]++] = (double(row + top) - e.a.y()) * slope + e.a.x();
        }
        size_t at = 0;
        for (qint64 row = first; row <= last; ++row) {
            const size_t end = ends_[size_t(row - first)];
            std::sort(xs_.begin() + qsizetype(at), xs_.begin() + qsizetype(end));
            if (end > at)
                visit(qint32(row + top), xs_.data() + at, xs_.data() + end);
            at = end;
        }
    }

private:
    struct Edge {
        QPointF a, b; // a is the upper end
    };
    std::vector<Edge> edges_;
    std::vector<size_t> ends_;
    std::vector<double> xs_;
};
