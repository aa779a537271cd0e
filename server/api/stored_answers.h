#pragma once
#include <functional>

namespace server {

struct HttpAnswer;
struct HttpRequest;
struct Account;
class Accounts;

// Idempotent requests: runs the call once per "Idempotency-Key" and returns the same answer to repeated requests. With
// "Only-Answered" a call that hasn't run yet isn't run. Without a key each request runs.
HttpAnswer AnswerOnce(Accounts& accounts, Account& account, const HttpRequest& request,
                      const std::function<HttpAnswer()>& answer);

} // namespace server
