// A list that only grows at its end and never moves what it holds: a large one needs no room for a second copy.
#pragma once

#include <QtGlobal>
#include <vector>

template <class T> class GrowingList {
public:
    quint32 size() const { return size_; }
    T& operator[](quint32 i) { return blocks_[i >> bits][i & (blockSize - 1)]; }
    const T& operator[](quint32 i) const { return blocks_[i >> bits][i & (blockSize - 1)]; }
    quint32 push(const T& value) { // gives its index
        if ((size_ & (blockSize - 1)) == 0)
            blocks_.emplace_back().reserve(blockSize);
        blocks_.back().push_back(value);
        return size_++;
    }

private:
    static constexpr quint32 bits = 12, blockSize = 1u << bits;
    std::vector<std::vector<T>> blocks_;
    quint32 size_ = 0;
};
