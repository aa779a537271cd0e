#pragma once
#include "common/ordered_map.h"

namespace client {

// A map of maps: entries["Net"].Set("Port", 3);
template <class T1, class T2, class T3>
class MultiKeyDictionary : public common::OrderedMap<T1, common::OrderedMap<T2, T3>> {
    using Base = common::OrderedMap<T1, common::OrderedMap<T2, T3>>;

  public:
    common::OrderedMap<T2, T3>& operator[](const T1& key) { return Base::GetOrAdd(key); } // adds a missing key
    using Base::Contains;
    bool ContainsKey(const T1& key1, const T2& key2) const {
        const common::OrderedMap<T2, T3>* inner = Base::TryGet(key1);
        return inner && inner->Contains(key2);
    }
};

} // namespace client
