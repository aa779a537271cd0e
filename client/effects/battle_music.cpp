#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/framework/game_setting.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/reward_game_config.h"

namespace client {

// Beside the record of a battle's music: chooses the piece by how far the battle is, and how much of it plays by how
// hard the followed player fights.
class BattleMusic : public engine::Component {
  public:
    engine::Asset<engine::SoundClip> waiting, battle, ending, over;
    int32_t lastTeams = 3;    // so many are left: the ending
    int32_t lastSeconds = 60; // or so long, where time decides
    float calmAfter = 6;      // seconds after the last shot

    void OnEnable() override { m_piece.clear(); }
    void OnFrame() override;

  private:
    const std::string& Piece(sim::Frame& frame) const;
    bool IsEnding(sim::Frame& frame) const;
    std::string m_piece;
    float m_calmIn = 0;
};
COMPONENT(BattleMusic, engine::Component, waiting, battle, ending, over, lastTeams, lastSeconds, calmAfter)

bool BattleMusic::IsEnding(sim::Frame& frame) const {
    const sim::_globals_& globals = *frame.Global();
    if (sim::BirthConfig::GameModel1 == sim::GameModel::Reward)
        return globals.GameStartTick + sim::RewardGameConfig::GameDuration - frame.Number() <
               lastSeconds * GameSetting::UpdateFPS();
    return sim::BirthConfig::GameModel1 == sim::GameModel::Battle && globals.TotalTeamCount > lastTeams &&
           globals.SurvivalTeamCount <= lastTeams;
}

const std::string& BattleMusic::Piece(sim::Frame& frame) const {
    if (sim::FrameExtensions::InEnd(frame)) return over.Path;
    if (!sim::FrameExtensions::InGaming(frame)) return waiting.Path;
    return IsEnding(frame) ? ending.Path : battle.Path;
}

void BattleMusic::OnFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    auto* record = Owner().Get<AudioSourceInfo>();
    if (!frame || !record || sim::FrameExtensions::UnInit(*frame)) return;
    AudioManager& player = AudioManager::Instance();
    if (const std::string& piece = Piece(*frame); piece != m_piece) {
        m_piece = piece;
        record->SetAudioClip(engine::FindSound(piece), record->m_AudioVolume);
        player.PlayBGM(*record);
    }
    const auto* fsm = frame->TryGet<sim::CombatFsm>(CameraFollow::Followed());
    m_calmIn = fsm && fsm->InBattle ? calmAfter : m_calmIn - engine::Time::Delta();
    player.SetMusicIntensity(m_calmIn > 0 ? 1 : 0);
}

} // namespace client
