#include "common/log.h"
#include "lockstep/assets/read.h"
#include "sim/model/ai_values.h"

namespace sim {
namespace {

// Reads the members that both unions have in common. Returns false for any other member.
template <class Value>
bool ReadCommon(const common::JsonValue& member, Value& value) {
    std::string_view name = member.Name();
    if (name == "BOOLEANVALUE")
        ReadValue(member, value.BooleanValue());
    else if (name == "BYTEVALUE")
        lockstep::ReadValue(member, value.ByteValue());
    else if (name == "INTEGERVALUE")
        lockstep::ReadValue(member, value.IntegerValue());
    else if (name == "FPVALUE")
        ReadValue(member, value.FPValue());
    else if (name == "FPVECTOR2VALUE")
        ReadValue(member, value.FPVector2Value());
    else if (name == "FPVECTOR3VALUE")
        ReadValue(member, value.FPVector3Value());
    else
        return false;
    return true;
}

const common::JsonValue* OnlyMember(const common::JsonValue& json) {
    if (json.AsObject().Count() > 1) json.Fail("a value has more than one member");
    return json.begin();
}
void ReportUnknown(const common::JsonValue& member) {
    common::SimLog::Error("{0}: unknown value type", member.Location());
}

} // namespace

void ReadValue(const common::JsonValue& json, AIDynamicValue& value) {
    const common::JsonValue* member = OnlyMember(json);
    if (member && !ReadCommon(*member, value)) ReportUnknown(*member);
}

void ReadValue(const common::JsonValue& json, BlackboardValue& value) {
    const common::JsonValue* member = OnlyMember(json);
    if (!member || ReadCommon(*member, value)) return;
    if (member->Name() == "ENTITYREFVALUE")
        ReadValue(*member, value.EntityRefValue());
    else if (member->Name() == "ASSETREFVALUE")
        ReadValue(*member, value.AssetRefValue());
    else
        ReportUnknown(*member);
}

} // namespace sim
