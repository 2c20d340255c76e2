#include "maplib/store/MapObjects.h"

void TAttriRec::setBytes(QByteArrayView bytes) {
    data.fill('\0');
    std::copy_n(bytes.begin(), std::min<qsizetype>(bytes.size(), dataSize), data.begin());
}

bool saysNothing(const AttributeRecords& records) {
    return std::all_of(records.begin(), records.end(),
                       [](const TAttriRec& record) { return record.data == TAttriRec().data; });
}

bool saysAll(const AttributeRecords& records, const AttributeRecords& others) {
    const auto same = [](const TAttriRec& p, const TAttriRec& q) { return p.data == q.data; };
    return saysNothing(others) || std::equal(records.begin(), records.end(), others.begin(), others.end(), same);
}

const Box& Line::box() const {
    if (box_.empty())
        for (const Node& node : nodes)
            if (!node.isMarker())
                box_.add(node);
    return box_;
}

bool Line::degenerate() const {
    if (!box_.empty() && (box_.x0 != box_.x1 || box_.y0 != box_.y1))
        return false; // without a look at the nodes: picking passes by many lines
    int real = 0;
    for (const Node& node : nodes)
        if (!node.isMarker() && ++real == 2)
            return false;
    return true;
}
