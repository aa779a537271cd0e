#pragma once
#include "common/task.h"
#include "engine/render/renderer.h"

// Component of each skin's battle model: selects which of its nodes are visible. Idle models are pooled by skin, even
// between battles.
//     Object* model = co_await PlayerModel::GetModel(skinId, &parent);      PlayerModel::RecycleModel(skinId, model);
namespace client {

using engine::Object, engine::Ref;

class PlayerModel : public engine::Component {
  public:
    // Settings of the template.
    Ref<Object> invisibleTran;                          // everything but the death mark
    Ref<Object> normalNode, personalizeNode, deathNode; // the character, its disguise, the mark where it died
    Ref<engine::CharacterModel> body;

    void UpdateDeath(bool isDeath);
    void UpdateShowInvisible(bool shown);
    void UpdateDisguise(bool isDisguise, bool shown);
    void ShowModel(bool isDisguise, const std::string& name); // loads the disguise

    static common::Task<Object*> GetModel(int32_t skinId, Ref<Object> parent);
    static void RecycleModel(int32_t skinId, Object* model);

  private:
    std::string m_lastModelName;
    Ref<Object> m_personalizeModel;
};

} // namespace client
