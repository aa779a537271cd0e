#pragma once
#include <memory>

#include "lockstep/assets/asset.h"
#include "sim/bots/ai_param.h"

// What the planner's assets are made of: goals, actions, AI actions and AI functions. They are shared by all bots and
// threads, and never change once loaded. A class lists its fields in one line, which also registers it for files:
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

    // The AI functions behind its parameters, 0 for a parameter without one; in the order of the fields unless
    // AI_REFS says another. Empty: it has no parameters.
    virtual std::vector<AssetLink> GetFunctionRefs() const;
    // All parameters, in the order of the fields.
    virtual void ListParams(std::vector<const AIParam*>&) const {}
    // The blackboard entries that its fields name; parameters have theirs.
    virtual void ListKeys(std::vector<const AIBlackboardValueKey*>&) const {}
    // An override calls its base first.
    void Loaded(AssetRegistry& assets) override;

  protected:
    static std::vector<AssetLink> RefsOf(std::initializer_list<const AIParam*> params);
};

namespace detail {
template <class T>
bool RegisterAIAsset(std::string_view name) {
    return AssetClasses::Add(name, [] { return std::unique_ptr<SimAsset>(new T); });
}
// The fields of one kind, in their order.
template <class Kind, class T>
void ListFields(const T& asset, std::vector<const Kind*>& list) {
    common::ForEachField(asset, [&]<class Field>(std::string_view, const Field& field) {
        if constexpr (std::is_base_of_v<Kind, Field>) list.push_back(&field);
    });
}
} // namespace detail

// The fields of a class, for a base that several classes share and that no file names.
#define AI_FIELDS(Type, Base, ...)                                                                    \
    template <class F, class Rec = Type>                                                              \
    static constexpr auto WithFields(F&& f) {                                                         \
        return Base::WithFields(                                                                      \
            [&](auto... base) { return f(base... __VA_OPT__(, REC_EACH(REC_FIELD, __VA_ARGS__))); }); \
    }
// The fields of a class that files can name.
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
// The parameters whose functions are told, where that isn't all of them in order: AI_REFS(Excute, Target)
#define AI_REFS(...)                                                      \
    std::vector<::lockstep::AssetLink> GetFunctionRefs() const override { \
        return RefsOf({REC_EACH(AI_REF, __VA_ARGS__)});                   \
    }
#define AI_REF(f) &this->f

} // namespace sim
