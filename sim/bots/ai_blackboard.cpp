#include "sim/model/ai_blackboard.h"

#include "common/errors.h"
#include "sim/bots/ai_blackboard_asset.h"
#include "sim/bots/behaviour_tree.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"

namespace sim {
namespace {

std::string TextOf(BlackboardValue value) {
    switch (value.Field()) {
    case BlackboardValue::BOOLEANVALUE:
        return std::to_string(value.BooleanValue().Value);
    case BlackboardValue::BYTEVALUE:
        return std::to_string(value.ByteValue());
    case BlackboardValue::INTEGERVALUE:
        return std::to_string(value.IntegerValue());
    case BlackboardValue::FPVALUE:
        return ToText(value.FPValue());
    case BlackboardValue::FPVECTOR2VALUE:
        return ToText(value.FPVector2Value());
    case BlackboardValue::FPVECTOR3VALUE:
        return ToText(value.FPVector3Value());
    case BlackboardValue::ENTITYREFVALUE:
        return ToText(value.EntityRefValue());
    case BlackboardValue::ASSETREFVALUE:
        return ToText(value.AssetRefValue());
    default:
        return "NONE";
    }
}

template <class T>
BlackboardEntry* SetMember(const AIBlackboardComponent& board, ThreadFrameView frame, const AIBlackboardValueKey& key,
                           T& (BlackboardValue::*member)(), const T& value) {
    BlackboardEntry* entry = board.GetBlackboardEntry(frame, key);
    if (entry)
        (entry->Value.*member)() = value;
    else
        SimLog::Error("Blackboard entry '{0}' ({1}) was not found", key.Key, key.Hash);
    return entry;
}

} // namespace

BlackboardValue AIBlackboardComponent::CreateValueFromEntry(const AIBlackboardEntry& entry) {
    BlackboardValue value;
    switch (entry.Type) {
    case AIBlackboardValueType::Boolean:
        value.BooleanValue();
        break;
    case AIBlackboardValueType::Byte:
        value.ByteValue();
        break;
    case AIBlackboardValueType::Integer:
        value.IntegerValue();
        break;
    case AIBlackboardValueType::FP:
        value.FPValue();
        break;
    case AIBlackboardValueType::Vector2:
        value.FPVector2Value();
        break;
    case AIBlackboardValueType::Vector3:
        value.FPVector3Value();
        break;
    case AIBlackboardValueType::EntityRef:
        value.EntityRefValue();
        break;
    case AIBlackboardValueType::AssetRef:
        value.AssetRefValue();
        break;
    }
    return value;
}

void AIBlackboardComponent::Initialize(Frame& frame, const AIBlackboard& board) {
    Board = &board;
    Free(frame);
    frame.Allocate(Entries, int(board.Entries.size()));
    FrameDictionary<int32_t, BlackboardEntry> entries = frame.Resolve(Entries);
    for (const AIBlackboardEntry& entry : board.Entries)
        entries.Add(entry.Key.Hash, BlackboardEntry{{}, CreateValueFromEntry(entry)});
}

void AIBlackboardComponent::Free(Frame& frame) {
    if (!Entries) return;
    for (auto [key, entry] : frame.Resolve(Entries)) frame.Free(entry.ReactiveDecorators);
    frame.Free(Entries);
}

BlackboardEntry* AIBlackboardComponent::GetBlackboardEntry(ThreadFrameView frame, const Key& key) const {
    return frame->Resolve(Entries).TryGet(key.Hash);
}
bool AIBlackboardComponent::HasEntry(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardEntry(frame, key) != nullptr;
}
BlackboardValue AIBlackboardComponent::GetBlackboardValue(ThreadFrameView frame, const Key& key) const {
    const BlackboardEntry* entry = GetBlackboardEntry(frame, key);
    return entry ? entry->Value : BlackboardValue();
}

bool AIBlackboardComponent::GetBoolean(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).BooleanValue();
}
uint8_t AIBlackboardComponent::GetByte(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).ByteValue();
}
int32_t AIBlackboardComponent::GetInteger(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).IntegerValue();
}
FixedNum AIBlackboardComponent::GetFP(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).FPValue();
}
FixedVector2 AIBlackboardComponent::GetVector2(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).FPVector2Value();
}
FixedVector3 AIBlackboardComponent::GetVector3(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).FPVector3Value();
}
EntityHandle AIBlackboardComponent::GetEntityRef(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).EntityRefValue();
}
AssetLink AIBlackboardComponent::GetAssetRef(ThreadFrameView frame, const Key& key) const {
    return GetBlackboardValue(frame, key).AssetRefValue();
}

BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, Bool32 value) {
    return SetMember(*this, frame, key, &BlackboardValue::BooleanValue, value);
}
BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, uint8_t value) {
    return SetMember(*this, frame, key, &BlackboardValue::ByteValue, value);
}
BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, int32_t value) {
    return SetMember(*this, frame, key, &BlackboardValue::IntegerValue, value);
}
BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, FixedNum value) {
    return SetMember(*this, frame, key, &BlackboardValue::FPValue, value);
}
BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, FixedVector2 value) {
    return SetMember(*this, frame, key, &BlackboardValue::FPVector2Value, value);
}
BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, FixedVector3 value) {
    return SetMember(*this, frame, key, &BlackboardValue::FPVector3Value, value);
}
BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, EntityHandle value) {
    return SetMember(*this, frame, key, &BlackboardValue::EntityRefValue, value);
}
BlackboardEntry* AIBlackboardComponent::Set(ThreadFrameView frame, const Key& key, AssetLink value) {
    return SetMember(*this, frame, key, &BlackboardValue::AssetRefValue, value);
}

void AIBlackboardComponent::RegisterReactiveDecorator(Frame& frame, const Key& key, const BTDecorator& decorator) {
    BlackboardEntry* entry = GetBlackboardEntry(frame, key);
    if (!entry) return;
    if (!entry->ReactiveDecorators) frame.Allocate(entry->ReactiveDecorators, 8);
    frame.Resolve(entry->ReactiveDecorators).Add(AssetRefBTDecorator(decorator.Id));
}
void AIBlackboardComponent::UnregisterReactiveDecorator(Frame& frame, const Key& key, const BTDecorator& decorator) {
    BlackboardEntry* entry = GetBlackboardEntry(frame, key);
    if (entry && entry->ReactiveDecorators)
        frame.Resolve(entry->ReactiveDecorators).Remove(AssetRefBTDecorator(decorator.Id));
}

void BlackboardEntry::TriggerDecorators(BTParams& params, AIContext& context) const {
    for (const AssetRefBTDecorator& link : params.Frame->Resolve(ReactiveDecorators)) {
        const auto* decorator = params.Frame->Assets().Find<BTDecorator>(link);
        if (decorator && params.React(*decorator, decorator->AbortType, context)) return;
    }
}
void BlackboardEntry::TriggerDecorators(BTParams& params) const {
    AIContext context;
    TriggerDecorators(params, context);
}

bool AIBlackboardComponent::TryGetID(ThreadFrameView frame, const Key& key, int32_t* id) const {
    const auto* board = frame->Assets().Find<AIBlackboard>(Board);
    return board && board->TryGetEntryID(key, id);
}

void AIBlackboardComponent::Dump(ThreadFrameView frame) const {
    const auto* board = frame->Assets().Find<AIBlackboard>(Board);
    std::string text = "Blackboard Path and ID: " + (board ? board->Path : "") + "  |  " + ToText(Board.Id);
    if (board)
        for (const AIBlackboardEntry& entry : board->Entries)
            text += "\nName: " + entry.Key.Key + ", Value: " + TextOf(GetBlackboardValue(frame, entry.Key));
    SimLog::Write(SimLog::Level::Info, text);
}

} // namespace sim
