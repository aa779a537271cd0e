#pragma once
#include <memory>

#include "lockstep/assets/asset.h"
#include "sim/bots/ai_param.h"

// Base class of the planner's assets: goals, actions, AI actions and AI functions. All bots and threads share them, so
// they never change once loaded. AI_ASSET lists the fields of a class and registers it for content files:
//
//     struct GetNearestEnemy : AILogFunction<EntityHandle> {
//         AIValueParam<FixedNum> SearchRange;
//         sim::DistanceType DistanceType = DistanceType::Simple;
//         AI_ASSET(GetNearestEnemy, AILogFunction<EntityHandle>, SearchRange, DistanceType)
//         EntityHandle Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override;
//     };
namespace sim {

class AIAsset : public SimAsset {
  public:
    static constexpr int32_t HashSeed = 0;
    static constexpr std::string_view TypeName = "AIAsset";
    template <class F>
    static constexpr auto WithFields(F&& f) {
        return f();
    }

    // Links to the AI functions of the asset's parameters, 0 for a parameter without one. In field order, unless
    // AI_REFS gives another one.
    virtual std::vector<AssetLink> GetFunctionRefs() const;
    // All parameters, in the order of the fields.
    virtual void ListParams(std::vector<const AIParam*>&) const {}
    // Blackboard keys among the asset's fields, without those of its parameters.
    virtual void ListKeys(std::vector<const AIBlackboardValueKey*>&) const {}
    // Overrides must call the base first.
    void Loaded(AssetRegistry& assets) override;

  protected:
    static std::vector<AssetLink> RefsOf(std::initializer_list<const AIParam*> params);
};

namespace detail {
template <class T>
bool RegisterAIAsset(std::string_view name) {
    return AssetClasses::Add(name, [] { return std::unique_ptr<SimAsset>(new T); });
}
// Appends the fields that derive from Kind, in order.
template <class Kind, class T>
void ListFields(const T& asset, std::vector<const Kind*>& list) {
    common::ForEachField(asset, [&]<class Field>(std::string_view, const Field& field) {
        if constexpr (std::is_base_of_v<Kind, Field>) list.push_back(&field);
    });
}
} // namespace detail

// Declares the fields of a shared base class, which content can't name.
#define AI_FIELDS(Type, Base, ...)                                                                    \
    template <class F, class Rec = Type>                                                              \
    static constexpr auto WithFields(F&& f) {                                                         \
        return Base::WithFields(                                                                      \
            [&](auto... base) { return f(base... __VA_OPT__(, REC_EACH(REC_FIELD, __VA_ARGS__))); }); \
    }
// Declares the fields of a class and registers it for content.
#define AI_ASSET(Type, Base, ...)                                                             \
    AI_FIELDS(Type, Base, __VA_ARGS__)                                                        \
    static inline const bool IsRegistered = ::sim::detail::RegisterAIAsset<Type>(#Type);      \
    std::string_view ClassName() const override { return #Type; }                             \
    void Read(const common::JsonValue& json) override { ::lockstep::ReadValue(json, *this); } \
    void ListParams(std::vector<const ::sim::AIParam*>& list) const override {                \
        ::sim::detail::ListFields(*this, list);                                               \
    }                                                                                         \
    void ListKeys(std::vector<const ::sim::AIBlackboardValueKey*>& list) const override {     \
        ::sim::detail::ListFields(*this, list);                                               \
    }
// Selects the parameters whose functions GetFunctionRefs returns, and their order: AI_REFS(Excute, Target)
#define AI_REFS(...)                                                      \
    std::vector<::lockstep::AssetLink> GetFunctionRefs() const override { \
        return RefsOf({REC_EACH(AI_REF, __VA_ARGS__)});                   \
    }
#define AI_REF(f) &this->f

} // namespace sim
