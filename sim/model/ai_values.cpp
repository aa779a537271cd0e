#include "sim/model/ai_values.h"

#include "common/format.h"
#include "lockstep/frame/serializer.h"

namespace sim {
namespace {

// Calls f with the active member. Returns false if there is none.
template <class F>
bool Visit(AIDynamicValue& value, F&& f) {
    switch (value.Field()) {
    case AIDynamicValue::BOOLEANVALUE:
        f(value.BooleanValue());
        return true;
    case AIDynamicValue::BYTEVALUE:
        f(value.ByteValue());
        return true;
    case AIDynamicValue::INTEGERVALUE:
        f(value.IntegerValue());
        return true;
    case AIDynamicValue::FPVALUE:
        f(value.FPValue());
        return true;
    case AIDynamicValue::FPVECTOR2VALUE:
        f(value.FPVector2Value());
        return true;
    case AIDynamicValue::FPVECTOR3VALUE:
        f(value.FPVector3Value());
        return true;
    default:
        return false;
    }
}
template <class F>
bool Visit(BlackboardValue& value, F&& f) {
    switch (value.Field()) {
    case BlackboardValue::BOOLEANVALUE:
        f(value.BooleanValue());
        return true;
    case BlackboardValue::BYTEVALUE:
        f(value.ByteValue());
        return true;
    case BlackboardValue::INTEGERVALUE:
        f(value.IntegerValue());
        return true;
    case BlackboardValue::FPVALUE:
        f(value.FPValue());
        return true;
    case BlackboardValue::FPVECTOR2VALUE:
        f(value.FPVector2Value());
        return true;
    case BlackboardValue::FPVECTOR3VALUE:
        f(value.FPVector3Value());
        return true;
    case BlackboardValue::ENTITYREFVALUE:
        f(value.EntityRefValue());
        return true;
    case BlackboardValue::ASSETREFVALUE:
        f(value.AssetRefValue());
        return true;
    default:
        return false;
    }
}

// Writes the active member's number and value only: leftover bytes of other members aren't state.
template <class Value, class SetField>
void SerializeTagged(Value& value, StateSerializer& s, SetField setField) {
    int32_t field = value.Field();
    lockstep::Serialize(s, field);
    if (s.Reading()) setField(field);
    if (!Visit(value, [&](auto& member) { lockstep::Serialize(s, member); }) && field != 0 && s.Reading())
        throw common::DataError("tagged value of an unknown type");
}

template <class Value>
int32_t HashTagged(Value value) {
    uint32_t hash = 617;
    Visit(value, [&](auto& member) { hash = hash * 31 + uint32_t(HashOf(member)); });
    return int32_t(hash * 31 + uint32_t(value.Field()));
}

template <class Value>
void DumpTagged(Value value, std::string& out, const std::string& path, FrameHeap* heap) {
    if (!Visit(value,
               [&](auto& member) { lockstep::Dump(out, path + "." + std::to_string(value.Field()), member, heap); }))
        DumpLine(out, path, "none");
}

std::string TextOf(Bool32 value) { return value ? "True" : "False"; }
std::string TextOf(uint8_t value) { return std::to_string(value); }
std::string TextOf(int32_t value) { return std::to_string(value); }
template <class T>
std::string TextOf(const T& value) {
    return ToText(value);
}

} // namespace

std::string AIDynamicValue::TypeToString() const {
    static const char* const names[] = {"AIDynamicValue", "Boolean", "Byte", "Integer", "FP", "Vector2", "Vector3"};
    return names[m_field > 0 && m_field <= FPVECTOR3VALUE ? m_field : 0];
}

std::string AIDynamicValue::ToString() const {
    std::string text = "AIDynamicValue";
    AIDynamicValue copy = *this;
    Visit(copy, [&](auto& member) { text = TextOf(member); });
    return text;
}

void AIDynamicValue::Serialize(StateSerializer& s) {
    SerializeTagged(*this, s, [this](int32_t field) {
        *this = {};
        m_field = field;
    });
}
int32_t AIDynamicValue::GetHashCode() const { return HashTagged(*this); }
void AIDynamicValue::Dump(std::string& out, const std::string& path, FrameHeap* heap) const {
    DumpTagged(*this, out, path, heap);
}

void BlackboardValue::Serialize(StateSerializer& s) {
    SerializeTagged(*this, s, [this](int32_t field) {
        *this = {};
        m_field = field;
    });
}
int32_t BlackboardValue::GetHashCode() const { return HashTagged(*this); }
void BlackboardValue::Dump(std::string& out, const std::string& path, FrameHeap* heap) const {
    DumpTagged(*this, out, path, heap);
}

} // namespace sim
