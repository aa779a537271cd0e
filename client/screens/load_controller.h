#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

class DuvText;
class UIMatchView;
class UIRuleView;

// Shown while a battle is being entered.
class UILoadView : public SimViewCallbacks {
  public:
    engine::Ref<engine::Text> testText;
    void OnEnable() override;
    void OnDisable() override;

  private:
    void Clear();
};

// The loading screen, from the start of matchmaking to the first seconds of a battle.
class LoadController : public engine::Component {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Load/LoadNode.prefab", *Layer = "UILoadGame";
    static LoadController& Instance(); // created on first use; kept when scenes change
    static void Init() { LoadGame(false); }
    static void LoadGame(bool isShow);
    static int32_t MatchPlayerCount(); // players found by matchmaking so far, including this one
    static void SetMatchPlayerCount(int32_t count);

    engine::Ref<engine::Object> node;
    engine::Ref<UIRuleView> ruleView;
    engine::Ref<UIMatchView> matchView;
    engine::Ref<UILoadView> loadView;
    engine::Ref<DuvText> modeText, mapText; // names of the battle's mode and map

    void ShowLoad(bool isShow);
    bool IsLoading() const { return m_loadIsShow; }
    void OnFrame() override;

  private:
    void Open();
    void Close();
    void ShowTitle();
    bool m_loadIsShow = false; // a battle is being entered
};

} // namespace client
