#include "client/net/http_utils.h"

#include "client/net/net_host.h"
#include "client/tables/base_config.h"

namespace client {

NetHost& Host() {
    static NetHost host;
    return host;
}

namespace HttpUtils {

engine::WebCall Send(const std::string& method, const std::string& url, const Pairs& headers,
                     const std::optional<std::string>& json, int32_t timeout) {
    engine::WebRequest request;
    request.Url = url;
    request.Method = method;
    request.Timeout = timeout;
    request.Headers = {{"battle-version", std::to_string(BaseConfig::Version())}, {"user-token", Host().Token()}};
    request.Headers.insert(request.Headers.end(), headers.begin(), headers.end());
    if (json) {
        request.Headers.emplace_back("Content-Type", "application/json; charset=utf-8");
        request.Body = *json;
    }
    return engine::SendWeb(std::move(request));
}

std::string AddQuery(const std::string& url, const Pairs& query) {
    std::string out = url;
    char mark = '?';
    auto add = [&out](const std::string& text) {
        std::string escaped = engine::EscapeUrl(text);
        for (size_t at = 0; (at = escaped.find("%20", at)) != std::string::npos; ++at) escaped.replace(at, 3, "+");
        out += escaped;
    };
    for (const auto& [name, value] : query) {
        out += std::exchange(mark, '&');
        add(name);
        out += '=';
        add(value);
    }
    return out;
}

} // namespace HttpUtils
} // namespace client
