#include <algorithm>
#include <map>
#include <memory>

#include "server/api/http_call.h"
#include "server/battles/match_room.h"
#include "server/prizes/prizes.h"
#include "server/prizes/task_progress.h"

// Calls for friends, squads and rankings.
namespace server {
namespace {

struct OutlineRequest {
    std::vector<int32_t> UserIds;
    MESSAGE(OutlineRequest, UserIds)
};
struct Outline {
    int32_t UserId = 0;
    std::string UserName;
    int32_t PictureItemId = 0, FrameItemId = 0;
    MESSAGE(Outline, UserId, UserName, PictureItemId, FrameItemId)
};
struct Ranked {
    int32_t UserId = 0;
    std::string UserName;
    int32_t PictureItemId = 0, Score = 0;
    MESSAGE(Ranked, UserId, UserName, PictureItemId, Score)
};
struct SquadAnswer {
    int32_t Id = 0, Icon = 0, Leader = 0;
    std::string Name;
    int32_t Size = 0;
    std::vector<Ranked> Members; // only of the player's own squad
    MESSAGE(SquadAnswer, Id, Icon, Leader, Name, Size, Members)
};

Ranked RankedBy(const Profile& profile, int32_t score) {
    return {profile.UserId, profile.UserName, profile.PictureItemId(), score};
}

} // namespace

void HttpService::AddPeople() {
    Accounts& accounts = m_services.Accounts;
    auto outlines = [this, &accounts](const std::vector<int32_t>& users) {
        std::vector<Outline> all;
        for (const int32_t user : users)
            if (const Account* account = accounts.Find(user))
                all.push_back({user, account->Data.UserName, account->Data.PictureItemId(), account->Data.FrameItemId});
            else if (const int32_t hero = user / MatchRoom::BotsOfHero; m_services.Tables.HasHero(hero))
                all.push_back({user, {}, hero * 100, Profile().FrameItemId}); // as the bot looks in the battle
        return Ok(all);
    };
    On("POST", Client + "personal/outline/find_all", Access::Player,
       [=](Call& call) { return outlines(call.Body<OutlineRequest>().UserIds); });
    On("POST", Client + "friend/find", Access::Player, [=, &accounts](Call& call) { // users with this name
        std::vector<int32_t> users = accounts.FindByName(NormalizeName(call.Body<GenericRequest>().Name));
        std::erase(users, call.User());
        return outlines(users);
    });
    On("POST", Client + "friend/accept", Access::Player, [&](Call& call) {
        if (!accounts.AcceptFriendship(*call.Account, call.Body<GenericRequest>().UserId))
            return Fail(400, "You can't become friends now.");
        return Ok(call.Account->Data);
    });
    On("POST", Client + "friend/remove", Access::Player, [&](Call& call) {
        accounts.EndFriendship(*call.Account, call.Body<GenericRequest>().UserId);
        return Ok(call.Account->Data);
    });
    On("GET", Client + "lobby/ranking/(\\w{1,20})", Access::Player, [&](Call& call) {
        BeginDay(m_services, *call.Account);
        const std::string list = call.Match(1);
        std::vector<Ranked> best;
        for (const Account* each : m_services.Rankings.Best(accounts, list, call.Account->TaskDay))
            best.push_back(RankedBy(each->Data, each->Scores.at(list)));
        return Ok(best);
    });
}

void HttpService::AddSquads() {
    Accounts& accounts = m_services.Accounts;
    On("GET", Client + "squad/all", Access::Player, [&](Call& call) { // the player's own squad, or those to join
        std::vector<SquadAnswer> answer;
        for (const Squad* squad : accounts.SquadsFor(*call.Account)) {
            SquadAnswer& entry = answer.emplace_back(squad->Id, squad->Icon, squad->Leader, squad->Name);
            entry.Size = int32_t(squad->Members.size());
            if (squad->Id != call.Account->Data.SquadId) continue;
            for (int32_t user : squad->Members) {
                const Account* member = accounts.Find(user);
                if (!member) continue;
                int32_t score = 0; // today's
                if (member->TaskDay == call.Account->TaskDay)
                    for (const auto& [ranking, points] : member->Scores) score += points;
                entry.Members.push_back(RankedBy(member->Data, score));
            }
        }
        return Ok(answer);
    });
    // Members can't join again for a day after they were removed. Times of removal, by squad and user.
    constexpr int64_t Away = 24 * 60 * 60 * 1000;
    auto removed = std::make_shared<std::map<std::pair<int32_t, int32_t>, int64_t>>();
    OnSpend("squad/found", [&, removed](Call& call) {
        const auto request = call.Body<GenericRequest>();
        if (const char* problem = CreateSquad(m_services, *call.Account, NormalizeName(request.Name), request.Icon))
            return Fail(400, problem);
        const int32_t id = call.Account->Data.SquadId; // a deleted squad may have had the same id
        std::erase_if(*removed, [id](const auto& each) { return each.first.first == id; });
        return Ok(call.Account->Data);
    });
    On("POST", Client + "squad/join", Access::Player, [&, removed](Call& call) {
        const int32_t id = call.Body<GenericRequest>().Id;
        const auto last = removed->find({id, call.User()});
        if (last != removed->end() && m_services.Clock.Now() - last->second < Away)
            return Fail(400, "This squad has sent you away.");
        if (!accounts.Squads().contains(id)) return Fail(400, "This squad has ended.");
        if (!accounts.JoinSquad(*call.Account, id)) return Fail(400, "This squad is full.");
        return Ok(call.Account->Data);
    });
    On("POST", Client + "squad/remove", Access::Player, [&, removed](Call& call) {
        const int32_t id = call.Account->Data.SquadId, user = call.Body<GenericRequest>().UserId;
        const auto squad = accounts.Squads().find(id);
        if (squad == accounts.Squads().end() || squad->second.Leader != call.User() || user == call.User())
            throw common::DataError("only a squad's leader may remove members");
        if (Account* member = accounts.Find(user); member && member->Data.SquadId == id) {
            accounts.LeaveSquad(*member);
            accounts.Touch(user);
            if (removed->size() >= 100'000) removed->clear();
            (*removed)[{id, user}] = m_services.Clock.Now();
        }
        return Ok(call.Account->Data);
    });
    On("POST", Client + "squad/leave", Access::Player, [&](Call& call) {
        accounts.LeaveSquad(*call.Account);
        return Ok(call.Account->Data);
    });
}

} // namespace server
