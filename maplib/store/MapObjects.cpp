#include "maplib/store/MapObjects.h"

#include "maplib/store/SlotList.h"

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

const Nodes& LineNodes::none() {
    static const Nodes nodes;
    return nodes;
}

Nodes& LineNodes::edit() {
    if (!nodes_)
        nodes_ = std::make_shared<Nodes>();
    else if (!alone(nodes_))
        nodes_ = std::make_shared<Nodes>(*nodes_);
    return *nodes_;
}

Box Line::box() const {
    Box box = box_.get();
    // Another thread may have written half of it.
    if (box.x0 > box.x1 || box.y0 > box.y1) {
        box = {};
        for (const Node& node : nodes)
            if (!node.isMarker())
                box.add(node);
        box_.set(box);
    }
    return box;
}

bool Line::degenerate() const {
    const Box box = box_.get();
    if (box.x0 < box.x1 || (box.x0 == box.x1 && box.y0 < box.y1))
        return false; // without a look at the nodes: picking passes by many lines
    int real = 0;
    for (const Node& node : nodes)
        if (!node.isMarker() && ++real == 2)
            return false;
    return true;
}
