#include "client/net/voice_service.h"

#include <atomic>

#include "client/framework/logger_manager.h"
#include "client/net/net_host.h"
#include "client/net/team_voice.h"
#include "common/errors.h"
#include "common/lifetimes.h"
#include "wire/service_records.h"

namespace client {

using namespace wire;
namespace {

struct TokenAnswer {
    std::string Res;
    SERVICE_RECORD(TokenAnswer, Res)
};

std::atomic<int> g_requests = 0;

} // namespace

common::Task<> VoiceService::Initialize(std::shared_ptr<VoiceTokenProvider>) { co_return; }

std::shared_ptr<VoiceService>& VoiceService::Instance() {
    static auto& service = common::PerGame<std::shared_ptr<VoiceService>>(std::make_shared<TeamVoice>());
    return service;
}

common::Task<std::string> VoiceTokenProvider::GetTokenAsync(std::string issuer, std::optional<double> expiration,
                                                            std::string targetUserUri, std::string action,
                                                            std::string channelUri, std::string fromUserUri,
                                                            std::string) {
    int number = ++g_requests;
    if (!expiration) throw common::InvalidOperationError("A voice token needs an expiration.");
    common::JsonWriter body(true);
    body.Object().Name("pni").Value(number);
    auto add = [&body](const char* name, const std::string& value) {
        if (!value.empty()) body.Name(name).Value(value);
    };
    add("sub", targetUserUri);
    add("f", fromUserUri);
    add("iss", issuer);
    add("pna", action);
    add("t", channelUri);
    body.Name("exp").Value(int64_t(*expiration)).End();
    if (!Host().PostToBackend) throw common::InvalidOperationError("There is no backend.");
    std::string text = co_await Host().PostToBackend("vesko/auth/token", body.Text());
    auto answer = common::FromJson<CommonResult<TokenAnswer>>(text);
    LoggerManager::UInfo("GetToken " + std::string(answer.Success ? "***" : answer.Message));
    if (!answer.Success || !answer.Data) throw common::InvalidOperationError("No voice token: " + answer.Message);
    co_return answer.Data->Res;
}

} // namespace client
