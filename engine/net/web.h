#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/task.h"

// HTTP client. Requests run on a worker thread, any number at once; code that awaits one continues on the main thread:
//     WebCall call = SendWeb({.Url = url, .Timeout = 15000});
//     WebReply reply = co_await call;
// Alternatively, poll the call once a frame. Braced requests need the two lines, see common/task.h.
namespace engine {

using WebHeaders = std::vector<std::pair<std::string, std::string>>;

struct WebRequest {
    std::string Url;
    std::string Method = "GET";
    WebHeaders Headers = {}; // sent as they are; only headers that HTTP requires are added
    std::string Body = {};   // for every method but GET; an empty one is sent with "Content-Length: 0"
    // The body of a successful response is saved to this file; missing folders are created. The file is replaced only
    // when the download is complete; after any other response it stays unchanged.
    std::string File = {};
    int32_t Timeout = 0; // of the whole request, in milliseconds; 0: none
};

// Untrusted: the server's certificate isn't valid. NotSaved: File can't be written.
enum class WebError : uint8_t { None, TimedOut, Cancelled, Failed, Untrusted, NotSaved };

struct WebReply {
    int Status = 0;     // 0: no response
    std::string Reason; // the reason phrase of the status line
    WebHeaders Headers;
    std::string Body;
    WebError Error = WebError::None; // transport error; an HTTP status such as 404 isn't one
    std::string ErrorText;

    bool IsSuccess() const { return Error == WebError::None && Status >= 200 && Status < 300; }
    std::string_view Header(std::string_view name) const; // name is case-insensitive; empty: missing
};

struct WebProgress {
    int64_t Sent = 0, ToSend = 0, Received = 0, ToReceive = 0; // bytes of the bodies; 0: total not known yet
};

// A running request. Copies share it; destroying them all doesn't cancel it.
class WebCall {
  public:
    struct State;
    WebCall() = default; // no request
    explicit WebCall(std::shared_ptr<State> state) : m_state(std::move(state)) {}

    explicit operator bool() const { return m_state != nullptr; }
    bool IsDone() const { return GetTask().IsDone(); }
    const WebReply& Reply() const { return GetTask().Result(); } // only once it is done
    const WebReply& Wait() const;                                // blocks the calling thread
    WebProgress Progress() const;
    void Cancel() const; // completes the request with WebError::Cancelled, unless it is done
    common::Task<WebReply> GetTask() const;
    auto operator co_await() const { return GetTask().operator co_await(); }

  private:
    std::shared_ptr<State> m_state;
};

WebCall SendWeb(WebRequest request); // throws FormatError if a header contains a line break

// Only https is allowed, except for this machine and the given host ("192.168.1.5", a name, or empty for none).
void AllowPlainHttp(std::string host);

// Percent-encodes all characters but A-Z a-z 0-9 - _ . ~.
std::string EscapeUrl(std::string_view text);

} // namespace engine
