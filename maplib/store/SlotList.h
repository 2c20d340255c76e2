// Objects in slots that never move, named by index and generation, in doubly linked lists. A reference to an object
// that has been removed reads as none. Put, unlink and join take constant time.
#pragma once

#include <QtGlobal>
#include <algorithm>
#include <iterator>
#include <memory>
#include <vector>

template <class T> struct Ref {
    quint32 slot = 0; // 0: none
    quint32 generation = 0;

    explicit operator bool() const { return slot != 0; }
    friend bool operator==(const Ref&, const Ref&) = default;
};

// Slots 1..lists are the heads of circular lists, so that an object can be unlinked without knowing its list.
template <class T> class SlotLists {
public:
    explicit SlotLists(quint32 lists) : lists_(lists) {
        while (size_ <= lists)
            grow();
        clear();
    }

    SlotLists(const SlotLists& other)
        : lists_(other.lists_), size_(other.size_), free_(other.free_), used_(other.used_) {
        for (const auto& block : other.blocks_) {
            blocks_.push_back(std::make_unique<Slot[]>(blockSize));
            std::copy_n(block.get(), blockSize, blocks_.back().get());
        }
    }

    T* find(Ref<T> ref) {
        return ref.slot > lists_ && ref.slot < size_ && at(ref.slot).generation == ref.generation ? &at(ref.slot).value
                                                                                                  : nullptr;
    }
    const T* find(Ref<T> ref) const { return const_cast<SlotLists*>(this)->find(ref); }

    Ref<T> first(quint32 list) const { return refOf(at(list + 1).next); }
    Ref<T> next(Ref<T> ref) const { return refOf(at(ref.slot).next); } // ref must be in a list
    bool isFirst(Ref<T> ref) const { return at(ref.slot).prev <= lists_; }
    bool empty(quint32 list) const { return at(list + 1).next == list + 1; }
    quint32 listOf(Ref<T> ref) const { return at(ref.slot).list; } // as it was put or moved there: a join does not tell

    // At the head of a list, or after another object.
    Ref<T> put(quint32 list, T&& value) { return link(list + 1, list, std::move(value)); }
    Ref<T> putAfter(Ref<T> before, T&& value) { return link(before.slot, listOf(before), std::move(value)); }

    // The value leaves its list; every reference to it reads as none from now on.
    T take(Ref<T> ref) {
        Slot& slot = at(ref.slot);
        unlink(ref.slot);
        T value = std::move(slot.value);
        release(ref.slot);
        return value;
    }
    // The object keeps its references.
    void moveToHead(Ref<T> ref, quint32 list) {
        unlink(ref.slot);
        linkAfter(list + 1, ref.slot);
        at(ref.slot).list = list;
    }
    // All of `from`, in its order, ahead of what `to` holds.
    void joinBefore(quint32 from, quint32 to) {
        if (from == to || empty(from))
            return;
        Slot &source = at(from + 1), &target = at(to + 1);
        at(source.next).prev = to + 1;
        at(source.prev).next = target.next;
        at(target.next).prev = source.prev;
        target.next = source.next;
        source.next = source.prev = from + 1;
    }
    // All lists empty, all references none; slots are reused.
    void clear() {
        free_ = 0;
        for (quint32 i = size_; --i > lists_;) {
            at(i).value = T{};
            release(i);
        }
        for (quint32 i = 1; i <= lists_; ++i)
            at(i).next = at(i).prev = i;
        used_ = 0;
    }
    quint32 count() const { return used_; }

    class Iterator {
    public:
        using value_type = T;
        using difference_type = std::ptrdiff_t;
        using pointer = const T*;
        using reference = const T&;
        using iterator_category = std::forward_iterator_tag;

        Iterator() = default;
        Iterator(const SlotLists* lists, quint32 slot, quint32 end) : lists_(lists), slot_(slot), end_(end) { skip(); }
        const T& operator*() const { return lists_->at(slot_).value; }
        const T* operator->() const { return &lists_->at(slot_).value; }
        Ref<T> ref() const { return lists_->refOf(slot_); }
        Iterator& operator++() {
            slot_ = lists_->at(slot_).next;
            skip();
            return *this;
        }
        Iterator operator++(int) {
            Iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const Iterator& other) const { return slot_ == other.slot_; }

    private:
        void skip() {
            while (slot_ != end_ && !shown(lists_->at(slot_).value))
                slot_ = lists_->at(slot_).next;
        }
        const SlotLists* lists_ = nullptr;
        quint32 slot_ = 0, end_ = 0;
    };
    class Range {
    public:
        Range(const SlotLists* lists, quint32 list) : lists_(lists), head_(list + 1) {}
        Iterator begin() const { return {lists_, lists_->at(head_).next, head_}; }
        Iterator end() const { return {lists_, head_, head_}; }
        bool empty() const { return begin() == end(); }

    private:
        const SlotLists* lists_;
        quint32 head_;
    };
    Range range(quint32 list) const { return {this, list}; }

private:
    static constexpr quint32 blockBits = 8, blockSize = 1u << blockBits;
    struct Slot {
        T value{};
        quint32 prev = 0, next = 0, generation = 1, list = 0;
    };

    Slot& at(quint32 i) { return blocks_[i >> blockBits][i & (blockSize - 1)]; }
    const Slot& at(quint32 i) const { return blocks_[i >> blockBits][i & (blockSize - 1)]; }
    Ref<T> refOf(quint32 i) const { return i > lists_ ? Ref<T>{i, at(i).generation} : Ref<T>{}; }

    void grow() {
        blocks_.push_back(std::make_unique<Slot[]>(blockSize));
        size_ += blockSize;
    }
    Ref<T> link(quint32 before, quint32 list, T&& value) {
        if (!free_) {
            const quint32 from = size_;
            grow();
            for (quint32 i = size_; i-- > from;) {
                at(i).next = free_;
                free_ = i;
            }
        }
        const quint32 slot = free_;
        free_ = at(slot).next;
        at(slot).value = std::move(value);
        at(slot).list = list;
        linkAfter(before, slot);
        ++used_;
        return refOf(slot);
    }
    void linkAfter(quint32 before, quint32 slot) {
        const quint32 after = at(before).next;
        at(slot).prev = before;
        at(slot).next = after;
        at(before).next = slot;
        at(after).prev = slot;
    }
    void unlink(quint32 slot) {
        at(at(slot).prev).next = at(slot).next;
        at(at(slot).next).prev = at(slot).prev;
    }
    void release(quint32 slot) {
        ++at(slot).generation;
        at(slot).next = free_;
        free_ = slot;
        --used_;
    }

    std::vector<std::unique_ptr<Slot[]>> blocks_;
    quint32 lists_, size_ = 0, free_ = 0, used_ = 0;
};
