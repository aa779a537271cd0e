#pragma once
#include <cstring>
#include <string>

#include "sim/model/record.h"

// Tagged unions. Accessing a member makes it the active one, even for a read: if another member was active, the storage
// is zeroed first.
namespace common {
class JsonValue;
}
namespace lockstep {
class StateSerializer;
}
namespace sim {

class TaggedValue {
  public:
    int32_t Field() const { return m_field; } // number of the active member; 0: none

  protected:
    template <class T>
    T& Select(int32_t member) {
        static_assert(sizeof(T) <= sizeof(m_storage));
        if (m_field != member) {
            std::memset(m_storage, 0, sizeof(T));
            m_field = member;
        }
        return *reinterpret_cast<T*>(m_storage);
    }

    int32_t m_field = 0;
    int32_t m_padding = 0;
    uint64_t m_storage[3] = {};
};

class AIDynamicValue : public TaggedValue {
  public:
    enum Member : int32_t { BOOLEANVALUE = 1, BYTEVALUE, INTEGERVALUE, FPVALUE, FPVECTOR2VALUE, FPVECTOR3VALUE };
    Bool32& BooleanValue() { return Select<Bool32>(BOOLEANVALUE); }
    uint8_t& ByteValue() { return Select<uint8_t>(BYTEVALUE); }
    int32_t& IntegerValue() { return Select<int32_t>(INTEGERVALUE); }
    FixedNum& FPValue() { return Select<FixedNum>(FPVALUE); }
    FixedVector2& FPVector2Value() { return Select<FixedVector2>(FPVECTOR2VALUE); }
    FixedVector3& FPVector3Value() { return Select<FixedVector3>(FPVECTOR3VALUE); }

    std::string TypeToString() const; // "Integer", "Vector2", ...
    std::string ToString() const;     // text of the active member

    void Serialize(StateSerializer& serializer);
    int32_t GetHashCode() const;
    void Dump(std::string& out, const std::string& path, FrameHeap* heap) const;
};

class BlackboardValue : public TaggedValue {
  public:
    enum Member : int32_t {
        BOOLEANVALUE = 1,
        BYTEVALUE,
        INTEGERVALUE,
        FPVALUE,
        FPVECTOR2VALUE,
        FPVECTOR3VALUE,
        ENTITYREFVALUE,
        ASSETREFVALUE
    };
    Bool32& BooleanValue() { return Select<Bool32>(BOOLEANVALUE); }
    uint8_t& ByteValue() { return Select<uint8_t>(BYTEVALUE); }
    int32_t& IntegerValue() { return Select<int32_t>(INTEGERVALUE); }
    FixedNum& FPValue() { return Select<FixedNum>(FPVALUE); }
    FixedVector2& FPVector2Value() { return Select<FixedVector2>(FPVECTOR2VALUE); }
    FixedVector3& FPVector3Value() { return Select<FixedVector3>(FPVECTOR3VALUE); }
    EntityHandle& EntityRefValue() { return Select<EntityHandle>(ENTITYREFVALUE); }
    AssetLink& AssetRefValue() { return Select<AssetLink>(ASSETREFVALUE); }

    void Serialize(StateSerializer& serializer);
    int32_t GetHashCode() const;
    void Dump(std::string& out, const std::string& path, FrameHeap* heap) const;
};

// JSON form in templates: {"FPVALUE": 1.5}, or {} without a member. An unknown member is logged and ignored.
void ReadValue(const common::JsonValue& json, AIDynamicValue& value);
void ReadValue(const common::JsonValue& json, BlackboardValue& value);

} // namespace sim
