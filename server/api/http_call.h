#pragma once
#include "server/api/http.h"
#include "server/base/limits.h"
#include "wire/service_records.h"

namespace server {

struct HttpService::Call {
    const HttpRequest& Request;
    const std::smatch& Parts; // of the path
    Account* Who;             // null: nobody has to be signed in for this

    const ServerOptions& Options;

    // Where the game reaches this machine.
    std::string Address() const {
        if (Options.Address != "0.0.0.0") return Options.Address;
        std::string host = Request.Header("Host");
        return host.substr(0, host.find(':'));
    }
    int32_t User() const { return Who->Data.UserId; }
    template <class T>
    T Body() const { // DataError: it isn't one
        LimitValues(Request.Body);
        T body = common::FromJson<T>(Request.Body);
        Limit(body);
        return body;
    }
    std::string Match(size_t index) const { return Parts[index].str(); }
};

// What scripts write and read: "userName" is UserName here.
#define MESSAGE(Type, ...)       \
    RECORD(Type, 0, __VA_ARGS__) \
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }

struct SessionRequest {
    std::string SessionToken;
    bool Stays = false; // when he signs out: a guest's, who has no other way back
    MESSAGE(SessionRequest, SessionToken, Stays)
};
struct Wish { // of most calls: each says only what it is about
    int32_t Id = 0, UserId = 0, Level = 0, ChestId = 0, Icon = 0;
    std::string Kind, Name;
    MESSAGE(Wish, Id, UserId, Level, ChestId, Icon, Kind, Name)
};

inline const std::string Client = "/v1/client/";
inline constexpr const char* TooFast = "Not so fast, please.";

template <class T>
HttpService::Answer Ok(const T& data) {
    return {200, common::ToJson(wire::CommonResult<T>::Succ(data))};
}
inline HttpService::Answer Ok() { return {200, common::ToJson(wire::CommonResult<int32_t>::Succ({}))}; }
// The message is for the player, and has a line among the game's texts. What his own game never asks for needs none: a
// DataError tells the log what was wrong with it, and him that there is no answer.
inline HttpService::Answer Fail(int status, std::string message = "The server can't answer this.", int http = 200) {
    return {http, common::ToJson(wire::CommonResult<int32_t>::Fail(status, std::move(message)))};
}
inline HttpService::Answer NoAnswer(int status) { return {status, Fail(status).Body}; }
template <class T>
HttpService::Answer Plain(const T& record, int http = 200) {
    return {http, common::ToJson(record)};
}

} // namespace server
