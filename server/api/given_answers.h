#pragma once
#include <functional>

namespace server {

struct HttpAnswer;
struct HttpRequest;
struct Account;
class Accounts;

// Does what is asked once for each "Idempotency-Key", and answers it again as often as it comes. With "Only-Answered"
// it does nothing that hasn't been done yet. Without a number each request counts.
HttpAnswer AnswerOnce(Accounts& accounts, Account& who, const HttpRequest& request,
                      const std::function<HttpAnswer()>& answer);

} // namespace server
