#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/task.h"

// Web requests. They run on a thread of their own, any number at once; who waits for one goes on on the main thread:
//     WebCall call = SendWeb({.Url = url, .Timeout = 15000});
//     WebReply reply = co_await call;
// or looks at the call once a frame. (Two lines: GCC 12 destroys a braced argument inside a co_await twice.)
namespace engine {

using WebHeaders = std::vector<std::pair<std::string, std::string>>;

struct WebRequest {
    std::string Url;
    std::string Method = "GET";
    WebHeaders Headers = {}; // nothing is added to them but what HTTP itself needs
    std::string Body = {};   // of every method but GET; "Content-Length" is sent for an empty one, too
    // The body of a successful answer goes into this file, whose folders are made. It stands there only once it is
    // complete; any other answer leaves what was there.
    std::string File = {};
    int32_t Timeout = 0; // milliseconds until the last byte; 0: none
};

enum class WebError : uint8_t { None, TimedOut, Cancelled, Failed };

struct WebReply {
    int Status = 0;     // 0: no answer came
    std::string Reason; // the phrase behind the status, as sent
    WebHeaders Headers;
    std::string Body;
    WebError Error = WebError::None; // of the way there and back; a status of 404 is none
    std::string ErrorText;

    bool IsSuccess() const { return Error == WebError::None && Status >= 200 && Status < 300; }
    std::string_view Header(std::string_view name) const; // letter case doesn't matter; empty: not there
};

struct WebProgress {
    int64_t Sent = 0, ToSend = 0, Received = 0, ToReceive = 0; // bytes of the bodies; a size not known yet is 0
};

// One request under way. Copies name the same one; dropping them all doesn't stop it.
class WebCall {
  public:
    struct State;
    WebCall() = default; // none
    explicit WebCall(std::shared_ptr<State> state) : m_state(std::move(state)) {}

    explicit operator bool() const { return m_state != nullptr; }
    bool IsDone() const { return GetTask().IsDone(); }
    const WebReply& Reply() const { return GetTask().Result(); } // once it is done
    const WebReply& Wait() const;                                // holds up the calling thread
    WebProgress Progress() const;
    void Cancel() const; // ends it soon with WebError::Cancelled, unless it is done
    common::Task<WebReply> GetTask() const;
    auto operator co_await() const { return GetTask().operator co_await(); }

  private:
    std::shared_ptr<State> m_state;
};

WebCall SendWeb(WebRequest request); // FormatError: a header that isn't one line

// Only https is spoken, but with this machine and with the given host ("192.168.1.5", a name, or none).
void AcceptPlainWeb(std::string host);

// "A-Z a-z 0-9 - _ . ~" stay, all else becomes %XX.
std::string EscapeUrl(std::string_view text);

} // namespace engine
