#pragma once
#include "common/task.h"
#include "engine/render/renderer.h"

// On the battle model of each skin: which of its nodes show. Idle models wait in one pool for each skin, also over the
// end of a battle.
//     Object* model = co_await PlayerModel::GetModel(skinId, &parent);      PlayerModel::RecycleModel(skinId, model);
namespace client {

using namespace engine;

class PlayerModel : public Component {
  public:
    // Of the template.
    Ref<Object> invisibleTran;                          // all that shows of one who lives
    Ref<Object> normalNode, personalizeNode, deathNode; // himself, what he disguises as, what shows where he died
    Ref<CharacterModel> body;

    void UpdateDeath(bool isDeath);
    void UpdateShowInvisible(bool shown);
    void UpdateDisguise(bool isDisguise, bool shown);
    void ShowModel(bool isDisguise, const std::string& name); // what he is disguised as

    static common::Task<Object*> GetModel(int32_t skinId, Ref<Object> parent);
    static void RecycleModel(int32_t skinId, Object* model);

  private:
    std::string m_lastModelName;
    Ref<Object> m_personalizeModel;
};

} // namespace client
