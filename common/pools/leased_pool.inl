#pragma once

namespace common {

template <class T, class... P>
ObjectPoolInst<T, P...>::~ObjectPoolInst() {
    if (!t_hasTables) return;
    ThreadTables& tables = Tables();
    for (const Slots& slots : m_items)
        for (const ItemRef& itemRef : slots)
            if (itemRef) tables.Lookup.erase(itemRef->Item);
    auto isMine = [&](const ItemRef& itemRef) {
        auto record = tables.LookupDispose.find(itemRef);
        return record != tables.LookupDispose.end() && record->second.PoolInst == this;
    };
    std::erase_if(tables.Temporary, isMine);
    std::erase_if(tables.Persistent, isMine);
    std::erase_if(tables.LookupDispose, [this](const auto& record) { return record.second.PoolInst == this; });
}

template <class T, class... P>
auto ObjectPoolInst<T, P...>::GetItemRef(const P&... param, ObjectPoolItemType itemType, int32_t valid) -> ItemRef {
    ItemRef itemRef = Take(param..., itemType, valid, false);
    if (itemRef->m_itemType == ObjectPoolItemType::Initialization && m_ctor) {
        if (HasItem(itemRef->Item) && m_dispose) m_dispose(itemRef->Item, param...);
        itemRef->Item = m_ctor(param...);
        itemRef->m_itemType = KindOf(itemType);
        if (HasItem(itemRef->Item)) Lookup().emplace(itemRef->Item, itemRef);
    }
    return itemRef;
}

template <class T, class... P>
auto ObjectPoolInst<T, P...>::GetItemRefAsync(P... param, ObjectPoolItemType itemType, int32_t valid) -> Task<ItemRef> {
    ItemRef itemRef = Take(param..., itemType, valid, true);
    ObjectPoolItemType kind = itemRef->m_itemType, wanted = KindOf(itemType);
    if (kind != ObjectPoolItemType::Initialization && kind != ObjectPoolItemType::OutOfRange) co_return itemRef;
    if (m_ctorAsync) {
        // A record that is taken again while its item is still being created waits for the same item.
        if (!itemRef->IsBuilding()) itemRef->m_building = Build(itemRef, m_ctorAsync, m_dispose, param...);
        Task<> building = *itemRef->m_building;
        co_await building;
    }
    // The pool may have been destroyed by now: use no members.
    if (itemRef->m_itemType == ObjectPoolItemType::Initialization) itemRef->m_itemType = wanted;
    co_return itemRef;
}

template <class T, class... P>
Task<> ObjectPoolInst<T, P...>::Build(ItemRef itemRef, ObjectCtorAsync ctor, ObjectDispose dispose, P... param) {
    if (T old = std::exchange(itemRef->Item, T()); HasItem(old) && dispose) dispose(old, param...);
    T item = co_await ctor(param...);
    itemRef->Item = item;
    if (!Lookup().emplace(item, itemRef).second)
        throw ArgumentError("An item with the same key has already been added.");
}

template <class T, class... P>
auto ObjectPoolInst<T, P...>::Take(const P&... param, ObjectPoolItemType itemType, int32_t valid, bool isAsync)
    -> ItemRef {
    CheckTemporaryListValid();
    itemType = KindOf(itemType);
    ItemRef itemRef;
    if (itemType == ObjectPoolItemType::Temporary) itemRef = GetTemporaryItem(param..., valid, isAsync);
    if (itemType == ObjectPoolItemType::Persistent) itemRef = GetPersistentItem(param..., isAsync);
    if (!itemRef)
        return GetOutOfRangeItem(param..., itemType, itemType == ObjectPoolItemType::Persistent ? REF_USED : valid,
                                 isAsync);
    int& index = m_indexs[size_t(itemType)];
    int& count = m_counts[size_t(itemType)];
    count = std::max(count, ++index);
    return itemRef;
}

template <class T, class... P>
auto ObjectPoolInst<T, P...>::GetTemporaryItem(const P&... param, int32_t valid, bool isAsync) -> ItemRef {
    ProfilerScope scope(isAsync ? "ObjectPoolInst GetTemporaryItemAsync" : "ObjectPoolInst GetTemporaryItem");
    bool isLogged = m_debug && isAsync;
    Slots& ring = m_items[0];
    int& index = m_indexs[0];
    if (index >= int(ring.size())) index = 0;
    int32_t now = ObjectPoolUtil::GetTickCount();
    int32_t lease = int32_t((uint32_t(now) + uint32_t(valid)) & 0x7fffffff);
    ItemRef itemRef = GetOrCreateItemRef(param..., ring, index, ObjectPoolItemType::Temporary, REF_IDLE, isAsync);
    if (!itemRef->IsIdle(now)) {
        // Uses the next item instead if it is free, or will be sooner.
        int next = index + 1 < int(ring.size()) ? index + 1 : 0;
        const ItemRef& candidate = ring[size_t(next)];
        if (next != index && candidate &&
            (candidate->IsIdle(now) || ObjectPoolUtil::GetTickCountDiff(itemRef->m_valid, candidate->m_valid) > 0)) {
            SwapItemRef(ring, index, next);
            itemRef = ring[size_t(index)];
        }
    }
    if (!itemRef->IsIdle(now) && int(ring.size()) < m_maxCount) {
        if (isLogged)
            SimLog::Info("ObjectPoolInst GetTemporaryItemAsync Resize index->{0}, tickCount->{1}, Valid->{2}", index,
                         now, itemRef->m_valid);
        {
            ProfilerScope grow("ObjectPoolInst GetTemporaryItem CheckArraySize");
            index = int(ring.size());
            Grow(ring);
        }
        itemRef = GetOrCreateItemRef(param..., ring, index, ObjectPoolItemType::Temporary, lease, isAsync);
        if (isLogged)
            SimLog::Info("ObjectPoolInst GetTemporaryItemAsync Resize prev->{0}, cur->{1}", index, ring.size());
    } else {
        itemRef->m_valid = lease; // if the ring is full, even an item in use is lent again
    }
    if (isLogged) SimLog::Info("ObjectPoolInst GetTemporaryItemAsync index->{0}, length->{1}", index, ring.size());
    return itemRef;
}

template <class T, class... P>
auto ObjectPoolInst<T, P...>::GetPersistentItem(const P&... param, bool isAsync) -> ItemRef {
    ProfilerScope scope(isAsync ? "ObjectPoolInst GetPersistentItemAsync" : "ObjectPoolInst GetPersistentItem");
    Slots& stack = m_items[1];
    int index = m_indexs[1];
    if (index >= int(stack.size()) && index < m_maxCount) Grow(stack);
    if (index >= int(stack.size())) return nullptr;
    return GetOrCreateItemRef(param..., stack, index, ObjectPoolItemType::Persistent, REF_USED, isAsync);
}

template <class T, class... P>
auto ObjectPoolInst<T, P...>::GetOutOfRangeItem(const P&... param, ObjectPoolItemType itemType, int32_t valid,
                                                bool isAsync) -> ItemRef {
    ProfilerScope scope(isAsync ? "ObjectPoolInst GetOutOfRangeItemAsync" : "ObjectPoolInst GetOutOfRangeItem");
    T item = !isAsync && m_ctor ? m_ctor(param...) : T();
    auto itemRef = std::make_shared<ObjectPoolItemRef>(-1, valid, std::move(item), ObjectPoolItemType::OutOfRange);
    if (!m_dispose) return itemRef;
    ThreadTables& tables = Tables();
    std::vector<ItemRef>& list = tables.ListOf(itemType);
    itemRef->m_index = int32_t(list.size());
    list.push_back(itemRef);
    tables.LookupDispose.emplace(itemRef, ObjectPoolDisposeItem{this, m_dispose, std::tuple<P...>(param...)});
    if (!isAsync)
        if (auto [exist, isNew] = tables.Lookup.emplace(itemRef->Item, itemRef); !isNew)
            LogDuplicate(itemRef, exist->second);
    return itemRef;
}

template <class T, class... P>
auto ObjectPoolInst<T, P...>::GetOrCreateItemRef(const P&... param, Slots& slots, int index,
                                                 ObjectPoolItemType itemType, int32_t valid, bool isAsync) -> ItemRef {
    if (const ItemRef& there = slots[size_t(index)]) {
        const bool isBuilt = there->m_itemType != ObjectPoolItemType::Initialization;
        if (isBuilt && !HasItem(there->Item)) there->SetInvalid(); // the item it refers to was destroyed
        return there;
    }
    if (isAsync)
        return slots[size_t(index)] =
                   std::make_shared<ObjectPoolItemRef>(index, valid, T(), ObjectPoolItemType::Initialization);
    auto itemRef = std::make_shared<ObjectPoolItemRef>(index, valid, m_ctor ? m_ctor(param...) : T(), itemType);
    if (!HasItem(itemRef->Item)) throw ArgumentNullError("key");
    if (auto [exist, isNew] = Lookup().emplace(itemRef->Item, itemRef); !isNew) {
        if (!HasParam) throw ArgumentError("An item with the same key has already been added.");
        LogDuplicate(itemRef, exist->second);
    }
    return slots[size_t(index)] = itemRef; // assigned last, so that the slot stays empty on an exception
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::SwapItemRef(Slots& slots, int source, int target) {
    std::swap(slots[size_t(source)], slots[size_t(target)]);
    slots[size_t(source)]->m_index = source;
    slots[size_t(target)]->m_index = target;
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::LogDuplicate(const ItemRef& itemRef, const ItemRef& exist) {
    std::hash<T> hash;
    if constexpr (HasParam)
        SimLog::Error("Try to add [{0}][{1}]{2} to Lookup, but it already exists! exist: [{3}][{4}]{5}", TypeName<T>(),
                      itemRef->m_index, hash(itemRef->Item), TypeName<T>(), exist->m_index, hash(exist->Item));
    else
        SimLog::Error("Try to add [{0}][{1}]{2} to Lookup, but it already exists!, exist: [{3}][{4}]{5}",
                      itemRef->m_index, hash(itemRef->Item), TypeName<T>(), exist->m_index, hash(exist->Item),
                      TypeName<T>());
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::RecycleItem(const ItemRef& itemRef, const P&... param, ObjectPoolItemType itemType,
                                          int32_t valid) {
    if (!itemRef) return;
    ProfilerScope scope("ObjectPoolInst RecycleItem");
    switch (itemRef->m_itemType) {
    case ObjectPoolItemType::Temporary:
        break;
    case ObjectPoolItemType::Persistent: {
        int last = m_indexs[1] - 1, index = itemRef->m_index;
        if (index < 0 || index > last || m_items[1][size_t(index)] != itemRef) {
            SimLog::Error("ObjectPoolInst<{0}> RecycleItem Error: instId: {1} is not out, index:{2}", TypeName<T>(),
                          index, last + 1);
            return;
        }
        if (index != last) SwapItemRef(m_items[1], index, last);
        m_indexs[1] = last;
        break;
    }
    case ObjectPoolItemType::OutOfRange:
        RecycleOutRangeItem(itemRef, param..., itemType);
        return;
    case ObjectPoolItemType::Initialization:
        return;
    default:
        throw ArgumentOutOfRangeError("");
    }
    itemRef->m_valid = valid;
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::RecycleItem(const T& item, const P&... param, ObjectPoolItemType itemType) {
    ProfilerScope scope("ObjectPoolInst RecycleItem");
    auto known = Lookup().find(item);
    if (known != Lookup().end())
        RecycleItem(ItemRef(known->second), param..., itemType, REF_IDLE);
    else
        RecycleOutRangeItem(std::make_shared<ObjectPoolItemRef>(-1, REF_IDLE, item, itemType), param..., itemType);
}

template <class T, class... P>
bool ObjectPoolInst<T, P...>::RecycleOutRangeItem(const ItemRef& itemRef, const P&... param,
                                                  ObjectPoolItemType itemType) {
    ProfilerScope scope("ObjectPoolInst RecycleOutRangeItem");
    ThreadTables& tables = Tables();
    itemRef->m_itemType = itemType;
    if (auto record = tables.LookupDispose.extract(itemRef)) {
        std::erase(tables.Temporary, itemRef);
        std::erase(tables.Persistent, itemRef);
        ObjectPoolDisposeItem& pending = record.mapped();
        if (!pending.PoolInst->TryRecycleOutRangeItem(itemRef))
            std::apply([&](const P&... own) { pending.Release(itemRef->Item, own...); }, pending.Param);
        return true;
    }
    if (TryRecycleOutRangeItem(itemRef)) return true;
    if (m_dispose) m_dispose(itemRef->Item, param...);
    if (m_hold) return false; // expected: the pool created more than it keeps
    if constexpr (HasParam)
        SimLog::Error("Recycle out of range item failed! item: {0}, itemType: {1}, StackTrace:{2}",
                      std::hash<T>()(itemRef->Item), itemType, SimLog::CallStack());
    else
        SimLog::Error("Recycle out of range item failed! item: {0}, itemType: {1}", std::hash<T>()(itemRef->Item),
                      itemType);
    return false;
}

template <class T, class... P>
bool ObjectPoolInst<T, P...>::TryRecycleOutRangeItem(const ItemRef& itemRef) {
    if (!itemRef) return false;
    ObjectPoolItemType kind = KindOf(itemRef->m_itemType);
    if (kind == ObjectPoolItemType::OutOfRange)
        kind = m_hold || m_counts[0] > m_counts[1] ? ObjectPoolItemType::Persistent : ObjectPoolItemType::Temporary;
    if (size_t(kind) >= m_items.size()) return false;
    Slots& slots = m_items[size_t(kind)];
    int& count = m_counts[size_t(kind)];
    if (count >= m_maxCount) {
        Lookup().erase(itemRef->Item);
        return false;
    }
    if (count >= int(slots.size())) Grow(slots);
    if (count >= int(slots.size())) {
        SimLog::Error("TryRecycleOutRangeItem index out of range! index->{0}, length->{1}, max->{2}", count,
                      slots.size(), m_maxCount);
        return false;
    }
    itemRef->m_index = count;
    itemRef->m_valid = REF_IDLE;
    itemRef->m_itemType = kind;
    slots[size_t(count++)] = itemRef;
    Lookup().emplace(itemRef->Item, itemRef);
    return true;
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::CheckTemporaryListValid() {
    ThreadTables& tables = Tables();
    std::vector<ItemRef>& list = tables.Temporary;
    if (list.empty()) return;
    if (tables.CheckTick > 0 && ObjectPoolUtil::GetTickCountDiff(ObjectPoolUtil::GetTickCount(), tables.CheckTick) < 0)
        return;
    SimLog::Info("m_TemporaryList.Count: {0}", list.size());
    for (size_t i = 0; i < list.size();) {
        ItemRef itemRef = list[i];
        if (!itemRef->IsIdle() || itemRef->IsBuilding()) {
            ++i;
            continue;
        }
        list.erase(list.begin() + ptrdiff_t(i));
        auto record = tables.LookupDispose.extract(itemRef);
        ObjectPoolDisposeItem& pending = record.mapped();
        if (!pending.PoolInst->TryRecycleOutRangeItem(itemRef))
            std::apply([&](const P&... param) { pending.Release(itemRef->Item, param...); }, pending.Param);
    }
    tables.CheckTick = ObjectPoolUtil::GetTickCount(ValidTick);
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::Free(const P&... param, bool ignoreValid) {
    ThreadTables& tables = Tables();
    if (m_dispose) {
        FreeList(tables.Temporary, param...);
        FreeList(tables.Persistent, param...);
        for (Slots& slots : m_items)
            for (ItemRef& slot : slots) {
                ItemRef itemRef = std::exchange(slot, nullptr);
                if (!itemRef) continue;
                try {
                    if (!ignoreValid || itemRef->m_valid < 0) m_dispose(itemRef->Item, param...);
                } catch (const std::exception& error) {
                    SimLog::Exception(error);
                }
                tables.Lookup.erase(itemRef->Item);
            }
        m_indexs = {};
    }
    if (!tables.Lookup.empty()) SimLog::Error("Lookup count: {0}", tables.Lookup.size());
    if (!tables.LookupDispose.empty()) SimLog::Error("LookupDispose count: {0}", tables.LookupDispose.size());
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::FreeList(std::vector<ItemRef>& list, const P&... param) {
    ThreadTables& tables = Tables();
    for (size_t i = 0; i < list.size(); ++i) { // by index, as disposing may add to the list
        ItemRef itemRef = list[i];
        auto record = tables.LookupDispose.extract(itemRef);
        try {
            record.mapped().Release(itemRef->Item, param...);
        } catch (const std::exception& error) {
            SimLog::Write(SimLog::Level::Error, error.what());
        }
        tables.Lookup.erase(itemRef->Item);
    }
    list.clear();
}

template <class T, class... P>
void ObjectPoolInst<T, P...>::DumpObjectPoolInst(std::string_view msg) const {
    SimLog::Error(
        "ObjectPoolInst<{0}> {1}, max count: {2}\r\noutofrange: [{3}][{4}]\r\ntemporary: [{5}][{6}]\r\npersistent: "
        "[{7}][{8}]",
        TypeName<T>(), msg, m_maxCount, Tables().Temporary.size(), Tables().Persistent.size(), m_counts[0], m_indexs[0],
        m_counts[1], m_indexs[1]);
}

} // namespace common
