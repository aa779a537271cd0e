#pragma once
#include <deque>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "engine/animation/curve.h"
#include "engine/reflect/color.h"
#include "lockstep/frame/handles.h"

// The numbers that rise over a character whose health or armour changes. The controller is part of the panel over the
// character, which sets the character's view:
//     if (shootText) shootText->SetEntityView(&view);
namespace engine {
struct Group;
struct Text;
} // namespace engine
namespace sim {
class EventAvatarPropertyChange;
enum class RecoverType : int32_t;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

class EntityViewBase;
class ShootText;

enum class ShootTextType : int32_t { Damage, Hit };

struct ShootTextInfo { // one rising number
    std::string Content;
    Ref<Object> Transform; // parent of the number
    engine::Color Color;
    glm::vec2 Dir{0}, Offset{0};
    float Delay = 0;
    ShootTextType type = ShootTextType::Damage;
    bool IsExtra = false;
    glm::vec3 WorldPos{0}; // of the character when the number was made
    Ref<client::ShootText> ShootText;
    double ShootTime = 0; // Time::Now() when it appeared
    float LifeTime = 0;   // seconds
};

class ShootText : public engine::Component {
  public:
    Ref<Object> m_Extra; // shown only for extra damage
    void OnAwake() override;
    void SetInfo(const ShootTextInfo& info);
    void SetAlpha(float alpha);

  private:
    Ref<engine::Text> m_Text;
    Ref<engine::Group> m_CanvasGroup;
};

class ShootTextController : public SimViewCallbacks {
  public:
    static constexpr int LateOrder = 20; // after the panels are placed
    static constexpr const char* Path = "Prefabs/ShootText/ShootText";

    float m_ShootInterval = 0.05f; // seconds between two numbers
    float m_LifeTime = 1, m_ExtraLifeTime = 1;
    glm::vec2 m_Offset{0, -100}, m_CureOffset{0, -100}, m_ExtraOffset{0};
    glm::vec2 m_PositionRandom{50, 30}, m_ExtraPositionRandom{50, 30};
    glm::vec2 m_InitialVelocity{100, 100}, m_VelocityRandom{50, 50}; // y: height that the number rises
    engine::Curve m_PosCurve = Even, m_ScaleCurve = Even, m_AlphaCurve = Even;
    engine::Curve m_ExtraPosCurve = Even, m_ExtraScaleCurve = Even, m_ExtraAlphaCurve = Even;
    float m_CacheDamageInterval = 0; // seconds during which changes from the same source are summed
    float m_DelayTime = 0;

    EntityViewBase* EntityView() const;
    void SetEntityView(EntityViewBase* view); // also hides the numbers of the previous one
    void HideAllText();
    static std::string GenerateBattleNum(int32_t value, engine::Color color);
    void CreateShootText(std::string content, Object* targetTransform, const engine::Color* color, glm::vec3 worldPos,
                         bool isIncr, bool isExtra);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnLateFrame() override;

  private:
    static inline const engine::Curve Even = engine::Curve::EaseInOut(0, 0, 1, 1);
    struct Sum {
        lockstep::EntityHandle Source;
        bool IsExtra;
        int32_t Val;
        sim::RecoverType Type;
    };
    using Info = std::unique_ptr<ShootTextInfo>;
    void OnAvatarPropertyChange(const sim::EventAvatarPropertyChange& e);
    void UpdateShootText();
    void CreateShootText();
    void CheckCreateAllShootTextInfos();
    void Show(Info info);
    void Place(const ShootTextInfo& info, double now) const;

    std::deque<Info> m_WaitShootTextInfos, m_HandleShootTextInfos; // the oldest first
    std::vector<Sum> m_DictDamage;
    Ref<EntityViewBase> m_EntityView;
    double m_NextShootTime = 0, m_CreateAllShootInfoTime = 0;
};

} // namespace client
