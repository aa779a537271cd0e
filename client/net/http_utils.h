#pragma once
#include <optional>
#include <string>

#include "client/framework/logger_manager.h"
#include "common/task.h"
#include "common/text.h"
#include "engine/net/web.h"
#include "wire/service_records.h"

// Calls of the matchmaking and lobby services: JSON over HTTP with the client's version and the player's token. Errors
// are returned as a failure envelope; nullopt: the answer was empty.
namespace client::HttpUtils {

using wire::CommonResult;

using Pairs = engine::WebHeaders;
constexpr int32_t Timeout = 15'000; // ms

// Sends a request. Throws FormatError if a header is invalid.
engine::WebCall Send(const std::string& method, const std::string& url, const Pairs& headers,
                     const std::optional<std::string>& json, int32_t timeout = Timeout);
std::string AddQuery(const std::string& url, const Pairs& query); // "a b" becomes "a+b"

template <class T>
std::optional<CommonResult<T>> ReadAnswer(const std::string& name, const std::string& url,
                                          const engine::WebReply& reply) {
    std::string problem = reply.ErrorText, text = reply.Error == engine::WebError::None ? reply.Body : problem;
    if (reply.Error == engine::WebError::None) {
        if (common::IsBlank(text) || text == "null") return std::nullopt;
        try {
            return common::FromJson<CommonResult<T>>(text);
        } catch (const common::DataError& error) {
            problem = error.what();
        }
    }
    LoggerManager::UError(name + ", Url: " + url + ", failed: " + problem);
    return CommonResult<T>::Fail(text);
}

template <class T>
common::Task<std::optional<CommonResult<T>>> GetAsync(std::string url, Pairs headers = {}, Pairs query = {}) {
    if (!query.empty()) url = AddQuery(url, query);
    engine::WebReply reply = co_await Send("GET", url, headers, std::nullopt);
    co_return ReadAnswer<T>("GetAsync", url, reply);
}
// body: the JSON of a record, or none.
template <class T>
common::Task<std::optional<CommonResult<T>>> PostAsync(std::string url, std::optional<std::string> body = {},
                                                       Pairs headers = {}, Pairs query = {},
                                                       int32_t timeout = Timeout) {
    if (!query.empty()) url = AddQuery(url, query);
    engine::WebReply reply = co_await Send("POST", url, headers, body, timeout);
    co_return ReadAnswer<T>("PostAsync", url, reply);
}

} // namespace client::HttpUtils
