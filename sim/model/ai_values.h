#pragma once
#include <cstring>
#include <string>

#include "sim/model/record.h"

// Values of one of several types. Asking for a member makes the value that member, even when only read: when it held
// another one, the bytes of the wanted member are zeroed first.
namespace common {
class JsonValue;
}
namespace lockstep {
class StateSerializer;
}
namespace sim {

class TaggedValue {
  public:
    int32_t Field() const { return m_field; } // the member in use; 0: none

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
    std::string ToString() const;     // the member's own text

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

// In templates: {"FPVALUE": 1.5}; {} for no member. An unknown member is logged and nothing set.
void ReadValue(const common::JsonValue& json, AIDynamicValue& value);
void ReadValue(const common::JsonValue& json, BlackboardValue& value);

} // namespace sim
