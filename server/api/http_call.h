#pragma once
#include "server/api/http.h"
#include "server/base/limits.h"
#include "wire/service_records.h"

namespace server {

struct HttpService::Call {
    const HttpRequest& Request;
    const std::smatch& Parts; // the matches of the path's pattern
    server::Account* Account; // the signed-in user; null: the call needs none

    const ServerOptions& Options;

    // The address under which the client has reached this server.
    std::string Address() const {
        if (Options.Address != "0.0.0.0") return Options.Address;
        std::string host = Request.Header("Host");
        return host.substr(0, host.find(':'));
    }
    int32_t User() const { return Account->Data.UserId; }
    template <class T>
    T Body() const { // DataError: invalid JSON or over the limits
        LimitValues(Request.Body);
        T body = common::FromJson<T>(Request.Body);
        Limit(body);
        return body;
    }
    std::string Match(size_t index) const { return Parts[index].str(); }
};

// A record in JSON as scripts use it: "userName" for UserName.
#define MESSAGE(Type, ...)       \
    RECORD(Type, 0, __VA_ARGS__) \
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }

struct SessionRequest {
    std::string SessionToken;
    bool Stays = false; // at sign-out: keep the session valid, which a guest needs to come back
    MESSAGE(SessionRequest, SessionToken, Stays)
};
// The request of most calls; each uses some of the fields.
struct GenericRequest {
    int32_t Id = 0, UserId = 0, Level = 0, ChestId = 0, Icon = 0;
    std::string Kind, Name;
    MESSAGE(GenericRequest, Id, UserId, Level, ChestId, Icon, Kind, Name)
};

inline const std::string Client = "/v1/client/";
inline constexpr const char* TooFast = "Not so fast, please.";

template <class T>
HttpService::Answer Ok(const T& data) {
    return {200, common::ToJson(wire::CommonResult<T>::Succ(data))};
}
inline HttpService::Answer Ok() { return {200, common::ToJson(wire::CommonResult<int32_t>::Succ({}))}; }
// An error that the game shows to the player; the message needs an entry among the game's texts. For requests that the
// game never sends throw a DataError instead: it is logged, and the client gets no details.
inline HttpService::Answer Fail(int status, std::string message = "The server can't answer this.", int http = 200) {
    return {http, common::ToJson(wire::CommonResult<int32_t>::Fail(status, std::move(message)))};
}
inline HttpService::Answer NoAnswer(int status) { return {status, Fail(status).Body}; }
template <class T>
HttpService::Answer Plain(const T& record, int http = 200) {
    return {http, common::ToJson(record)};
}

} // namespace server
