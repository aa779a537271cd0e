#include <algorithm>

#include "server/api/http_call.h"
#include "server/prizes/prizes.h"
#include "server/prizes/task_progress.h"

// Calls for the profile, the store, chests and levels.
namespace server {
namespace {

struct ProfileChange {
    std::optional<std::string> UserName;
    std::optional<int32_t> AvatarId, SkinId, AvatarItemId, FrameItemId, GuideStep, WeaponSkinId, BoxSkinId,
        KillEffectId;
    MESSAGE(ProfileChange, UserName, AvatarId, SkinId, AvatarItemId, FrameItemId, GuideStep, WeaponSkinId, BoxSkinId,
            KillEffectId)
};
struct ChestAnswer {
    std::vector<OwnedItem> Items;
    server::Profile Profile;
    MESSAGE(ChestAnswer, Items, Profile)
};

constexpr const char* CantBeBought = "This can't be bought now.";
constexpr int32_t FirstGuideStep = 100; // the ids of the others follow, in the order of their table

// Until it gets the profile again, the client shows the former season, whose pass and levels would be lost at once.
bool IsSeasonOver(const Services& services, const Profile& profile) {
    return profile.SeasonStart != 0 && profile.SeasonStart < services.SeasonStart();
}

// Applies everything but the name, or nothing. DataError: the player doesn't own what was chosen.
void Change(const ServerTables& tables, Profile& profile, const ProfileChange& change) {
    const int32_t hero = change.AvatarId.value_or(profile.AvatarId);
    const int32_t skin = change.SkinId.value_or(hero == profile.AvatarId ? profile.SkinId : hero * 100 + 1);
    const bool isNew = hero != profile.AvatarId || skin != profile.SkinId;
    if (!tables.HasSkin(hero, skin) || (isNew && !OwnsHero(tables, profile, hero, skin)))
        throw common::DataError("the player doesn't own this hero or skin");
    auto canWear = [&](int32_t id, std::string_view type) {
        const ItemRow* item = tables.ItemOf(id);
        return item && item->Type == type && Owns(tables, profile, id);
    };
    if ((change.AvatarItemId.value_or(0) != 0 && !canWear(*change.AvatarItemId, "PICTURE")) ||
        (change.FrameItemId && !canWear(*change.FrameItemId, "FRAME")) ||
        (change.BoxSkinId && std::ranges::count(tables.PropBoxSkins, *change.BoxSkinId, &IdRow::Id) == 0) ||
        (change.KillEffectId && !tables.HasKillSign(*change.KillEffectId)) ||
        (change.WeaponSkinId && !ChooseWeaponSkin(tables, profile, *change.WeaponSkinId)))
        throw common::DataError("the player doesn't own this picture, frame or effect");
    ChooseHero(tables, profile, hero);
    profile.SkinId = skin;
    profile.AvatarItemId = change.AvatarItemId.value_or(profile.AvatarItemId);
    profile.FrameItemId = change.FrameItemId.value_or(profile.FrameItemId);
    profile.BoxSkinId = change.BoxSkinId.value_or(profile.BoxSkinId);
    profile.KillEffectId = change.KillEffectId.value_or(profile.KillEffectId);
    const int32_t step = change.GuideStep.value_or(0) - FirstGuideStep;
    if (step >= 0 && step < int32_t(tables.GuideList.size()) &&
        std::ranges::count(profile.Guide, *change.GuideStep) == 0)
        profile.Guide.push_back(*change.GuideStep);
}

} // namespace

void HttpService::AddProfile() {
    On("GET", Client + "lobby/profile", Access::Player, [&](Call& call) {
        BeginDay(m_services, *call.Account);
        BeginSeason(m_services, *call.Account);
        return Ok(call.Account->Data);
    });
    On("POST", Client + "lobby/profile", Access::Player, [&](Call& call) {
        const auto change = call.Body<ProfileChange>();
        Change(m_services.Tables, call.Account->Data, change);
        const char* problem = change.UserName ? m_services.Accounts.Rename(*call.Account, *change.UserName) : nullptr;
        return problem ? Fail(400, problem) : Ok(call.Account->Data);
    });
    On("POST", Client + "battle/settlement/game-completion", Access::Player, [&](Call& call) {
        AddReport(call, "Completions", common::ToJson(call.Body<common::JsonText>()));
        return Ok();
    });
}

void HttpService::OnSpend(const char* path, Handler handler) {
    On("POST", Client + path, Access::Player, [this, handler = std::move(handler)](Call& call) {
        BeginDay(m_services, *call.Account);
        return handler(call);
    });
}

void HttpService::AddPrizes() {
    const ServerTables& tables = m_services.Tables;
    OnSpend("hero/upgrade", [&](Call& call) {
        Profile& profile = call.Account->Data;
        const int32_t level =
            call.Body<GenericRequest>().Level; // the target level, so that a repeated request doesn't buy two
        if (const char* problem = RaiseLevel(tables, profile, level)) return Fail(400, problem);
        profile.Won.clear();
        Count(tables, profile, {{"Task_Level", 1}});
        return Ok(profile);
    });
    OnSpend("equipment/improve", [&](Call& call) {
        const bool isDone = ImproveEquipment(tables, call.Account->Data, call.Body<GenericRequest>().Id);
        return isDone ? Ok(call.Account->Data) : Fail(400, "This can't be improved now.");
    });
    On("POST", Client + "challenge/collection/(\\d{1,9})", Access::Player, [&](Call& call) {
        WinChallenge(tables, call.Account->Data, std::stoi(call.Match(1)));
        return Ok(call.Account->Data);
    });
    OnSpend("season/level", [&](Call& call) {
        const bool isDone = !IsSeasonOver(m_services, call.Account->Data) &&
                            BuySeasonLevels(tables, call.Account->Data, call.Body<GenericRequest>().Level);
        return isDone ? Ok(call.Account->Data) : Fail(400, CantBeBought);
    });
    On("POST", Client + "lobby/gift", Access::Player, [&](Call& call) {
        GivePrize(tables, call.Account->Data, std::exchange(call.Account->Data.Gift, 0));
        return Ok(call.Account->Data);
    });
    OnSpend("task/refresh", [&](Call& call) { // does nothing if a new day has already renewed them
        RefreshDailyTasks(tables, call.Account->Data);
        return Ok(call.Account->Data);
    });
    OnSpend("store/buy", [&](Call& call) {
        const auto request = call.Body<GenericRequest>();
        const bool isDone =
            !IsSeasonOver(m_services, call.Account->Data) && Buy(tables, call.Account->Data, request.Kind, request.Id);
        return isDone ? Ok(call.Account->Data) : Fail(400, CantBeBought);
    });
    OnSpend("chest/open", [&](Call& call) {
        Profile& profile = call.Account->Data;
        const int32_t id = call.Body<GenericRequest>().ChestId;
        auto chest = std::ranges::find(profile.Chests, id);
        if (chest == profile.Chests.end()) return Fail(404, "You don't have this chest.");
        profile.Chests.erase(chest);
        auto items = OpenChest(m_services, profile, id);
        return Ok(ChestAnswer{std::move(items), profile});
    });
}

} // namespace server
