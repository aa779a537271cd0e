#include "server/api/stored_answers.h"

#include <algorithm>

#include "server/api/http_call.h"

namespace server {

static constexpr size_t MaxAnswers = 8;                 // stored per player
static constexpr size_t MaxNumber = 64, MaxText = 4096; // bytes of an idempotency key, of a stored answer

HttpAnswer AnswerOnce(Accounts& accounts, Account& account, const HttpRequest& request,
                      const std::function<HttpAnswer()>& answer) {
    const std::string number = request.Header("Idempotency-Key");
    if (number.empty()) return answer();
    if (number.size() > MaxNumber) throw common::DataError("the idempotency key is too long");
    const std::string asked = HashOf(request.Path + "\n" + request.Body).substr(0, 16);
    auto known = std::ranges::find(account.Answers, number, &StoredAnswer::Number);
    if (known != account.Answers.end()) {
        if (known->Asked != asked) return Fail(409);
        return {200, known->Before + (known->HasProfile ? common::ToJson(account.Data) : "") + known->Behind};
    }
    if (!request.Header("Only-Answered").empty()) return Fail(404);

    const int32_t user = account.Data.UserId;
    const std::string before = common::ToJson(account.Data);
    HttpAnswer given = answer();
    const Account* now = accounts.Find(user); // the call may have deleted the account
    if (!now || given.Http != 200) return given;
    const std::string profile = common::ToJson(now->Data);
    if (profile == before) return given; // nothing has changed, so a repeated request may run again
    StoredAnswer kept{number, asked, given.Body, {}, false};
    if (const size_t at = given.Body.find(profile); at != std::string::npos)
        kept = {number, asked, given.Body.substr(0, at), given.Body.substr(at + profile.size()), true};
    if (kept.Before.size() + kept.Behind.size() > MaxText) return given;
    if (account.Answers.size() >= MaxAnswers) account.Answers.erase(account.Answers.begin());
    account.Answers.push_back(std::move(kept));
    return given;
}

} // namespace server
