#pragma once
#include <functional>
#include <string>
#include <vector>

#include "common/record.h"

namespace tools {

struct HttpAnswer;
struct HttpRequest;
struct Account;
class Accounts;

// What a player was answered when something of his has changed. He may never have got it: then his game asks again,
// under the same number.
struct GivenAnswer {
    std::string Number, Asked;  // Asked: a hash of the request
    std::string Before, Behind; // of his profile, which he gets as it then stands
    bool HasProfile = false;
    RECORD(GivenAnswer, 0, Number, Asked, Before, Behind, HasProfile)
};

// Does what is asked once for each "Idempotency-Key", and answers it again as often as it comes. With "Only-Answered"
// it does nothing that hasn't been done yet. Without a number each request counts.
HttpAnswer AnswerOnce(Accounts& accounts, Account& who, const HttpRequest& request,
                      const std::function<HttpAnswer()>& answer);

} // namespace tools
