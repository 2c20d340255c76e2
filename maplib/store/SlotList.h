// Objects in slots, named by index and generation, in doubly linked lists. A reference to an object that has been
// removed reads as none, also in a copy that has never had it. Slots lie in blocks, which copies share until one of
// them changes an object there: a copy costs a pointer a block. Put, unlink and join take constant time.
#pragma once

#include <QtGlobal>
#include <algorithm>
#include <array>
#include <atomic>
#include <iterator>
#include <memory>
#include <vector>

template <class T> struct Ref {
    quint32 slot = 0; // 0: none
    quint32 generation = 0;

    explicit operator bool() const { return slot != 0; }
    friend bool operator==(const Ref&, const Ref&) = default;
};

// Nobody else has it: what is behind the pointer may be changed in place. Who had it last may have been another thread.
template <class T> bool alone(const std::shared_ptr<T>& shared) {
    if (shared.use_count() > 1)
        return false;
    std::atomic_thread_fence(std::memory_order_acquire);
    return true;
}

// Slots 1..lists are the heads of circular lists, so that an object can be unlinked without knowing its list.
template <class T> class SlotLists {
public:
    explicit SlotLists(quint32 lists) : lists_(lists) { clear(); }

    const T* find(Ref<T> ref) const {
        return ref.slot > lists_ && ref.slot < size() && at(ref.slot).generation == ref.generation ? &at(ref.slot).value
                                                                                                   : nullptr;
    }
    // To change the object. The pointer is good until the next change or copy of the lists: never keep it.
    T* edit(Ref<T> ref) { return find(ref) ? &own(ref.slot).value : nullptr; }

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
        unlink(ref.slot);
        Slot& slot = own(ref.slot);
        T value = std::exchange(slot.value, T{});
        slot.generation = 0;
        slot.next = free_;
        free_ = ref.slot;
        --used_;
        return value;
    }
    // The object keeps its references.
    void moveToHead(Ref<T> ref, quint32 list) {
        unlink(ref.slot);
        linkAfter(list + 1, ref.slot);
        own(ref.slot).list = list;
    }
    // All of `from`, in its order, ahead of what `to` holds.
    void joinBefore(quint32 from, quint32 to) {
        if (from == to || empty(from))
            return;
        const quint32 first = at(from + 1).next, last = at(from + 1).prev, after = at(to + 1).next;
        own(first).prev = to + 1;
        own(last).next = after;
        own(after).prev = last;
        own(to + 1).next = first;
        own(from + 1).next = own(from + 1).prev = from + 1;
    }
    // All lists empty, all references none.
    void clear() {
        blocks_.clear();
        free_ = used_ = 0;
        while (size() <= lists_)
            blocks_.push_back(std::make_shared<Block>());
        for (quint32 i = 1; i <= lists_; ++i)
            own(i).next = own(i).prev = i;
        addFree(lists_ + 1);
    }
    quint32 count() const { return used_; }

    // The objects that another copy has otherwise, or not, or in another order: `differs(theirs, ours)`, null where
    // there is none.
    template <class Differs> void compare(const SlotLists& other, const Differs& differs) const {
        static const Slot none;
        for (size_t b = 0; b < std::max(blocks_.size(), other.blocks_.size()); ++b) {
            const Block* ours = b < blocks_.size() ? blocks_[b].get() : nullptr;
            const Block* theirs = b < other.blocks_.size() ? other.blocks_[b].get() : nullptr;
            if (ours == theirs)
                continue;
            for (quint32 i = 0; i < blockSize; ++i) {
                if (quint32(b) * blockSize + i <= lists_) // a list's first object tells the same
                    continue;
                const auto slotOf = [&](const Block* block) -> const Slot& {
                    const Slot& slot = block ? (*block)[i] : none;
                    return slot.generation ? slot : none;
                };
                const Slot &now = slotOf(ours), &then = slotOf(theirs);
                if (&now == &then)
                    continue;
                const bool there = &now != &none && &then != &none, moved = there && now.prev != then.prev;
                const bool changed = !there || now.list != then.list || !(now.value == then.value);
                if (changed || moved)
                    differs(&then == &none ? nullptr : &then.value, &now == &none ? nullptr : &now.value, !changed);
            }
        }
    }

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
    static constexpr quint32 blockBits = 6, blockSize = 1u << blockBits;
    struct Slot {
        T value{};
        quint32 prev = 0, next = 0, generation = 0, list = 0; // generation 0: free
    };
    using Block = std::array<Slot, blockSize>;

    quint32 size() const { return quint32(blocks_.size()) << blockBits; }
    const Slot& at(quint32 i) const { return (*blocks_[i >> blockBits])[i & (blockSize - 1)]; }
    Slot& own(quint32 i) {
        std::shared_ptr<Block>& block = blocks_[i >> blockBits];
        if (!alone(block))
            block = std::make_shared<Block>(*block);
        return (*block)[i & (blockSize - 1)];
    }
    Ref<T> refOf(quint32 i) const { return i > lists_ ? Ref<T>{i, at(i).generation} : Ref<T>{}; }

    void addFree(quint32 from) {
        for (quint32 i = size(); i-- > from;) {
            own(i).next = free_;
            free_ = i;
        }
    }
    Ref<T> link(quint32 before, quint32 list, T&& value) {
        // One row of numbers for all maps: a reference never means what has come later, in no copy.
        static std::atomic<quint32> lastGeneration = 0;
        if (!free_) {
            blocks_.push_back(std::make_shared<Block>());
            addFree(size() - blockSize);
        }
        const quint32 i = free_;
        Slot& slot = own(i);
        free_ = slot.next;
        slot.value = std::move(value);
        slot.list = list;
        slot.generation = ++lastGeneration;
        linkAfter(before, i);
        ++used_;
        return refOf(i);
    }
    void linkAfter(quint32 before, quint32 i) {
        const quint32 after = at(before).next;
        Slot& slot = own(i);
        slot.prev = before;
        slot.next = after;
        own(before).next = i;
        own(after).prev = i;
    }
    void unlink(quint32 i) {
        const quint32 before = at(i).prev, after = at(i).next;
        own(before).next = after;
        own(after).prev = before;
    }

    std::vector<std::shared_ptr<Block>> blocks_;
    quint32 lists_, free_ = 0, used_ = 0;
};
