#pragma once
#include <netinet/in.h>
#include <ngtcp2/ngtcp2.h>
#include <ngtcp2/ngtcp2_crypto.h>

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "wire/packet.h"

struct gnutls_session_int;
struct gnutls_psk_client_credentials_st;
struct gnutls_psk_server_credentials_st;

// QUIC with a pre-shared key: without it nobody completes a handshake, reads a packet or forges one.
namespace wire {

using Datagram = std::span<const uint8_t>;
using QuicTime = uint64_t; // ns
class QuicConnection;

// What a client and the server make of an access token for the TLS handshake. The identity goes over the wire. The
// secret can't be computed from it, nor from the token's hash.
struct PresharedKey {
    explicit PresharedKey(std::string_view token);
    std::string Identity, Secret;
};

// What the connections on a server's socket share.
struct QuicPort {
    using SecretOf = std::function<std::string(const std::string& identity)>; // empty: unknown
    explicit QuicPort(SecretOf secretOf);
    ~QuicPort();
    QuicPort(const QuicPort&) = delete;

    QuicConnection* Find(Datagram datagram) const; // the connection to which it belongs; null: it is new
    // Asks a client to call again with a token, which proves his address. Empty: that was no call, or he has one.
    Bytes Retry(const sockaddr_in& from, Datagram call, QuicTime now) const;

    const SecretOf Secrets;
    std::unordered_map<std::string, QuicConnection*> ById;
    std::array<uint8_t, 32> TokenKey;
    gnutls_psk_server_credentials_st* Credentials = nullptr;
};

// One connection, without a socket or a clock: the caller hands over datagrams and the time. Messages are reliable and
// ordered, in one stream for each direction, or go in datagrams of their own. A client may change his address.
class QuicConnection {
  public:
    static constexpr size_t MaxDatagram = NGTCP2_MAX_UDP_PAYLOAD_SIZE;              // passes every network
    static constexpr size_t MaxUnreliable = MaxDatagram - 32, MaxReliable = 70'000; // bytes of a message

    QuicConnection(const sockaddr_in& server, const PresharedKey& key, QuicTime now);
    QuicConnection(QuicPort& port, const sockaddr_in& client, Datagram call, QuicTime now); // DataError: it is no call
    ~QuicConnection();
    QuicConnection(const QuicConnection&) = delete;

    using Sender = std::function<void(const sockaddr_in& to, Datagram datagram)>;
    void Receive(const sockaddr_in& from, Datagram datagram, QuicTime now);
    void Transmit(QuicTime now, const Sender& send); // all that is due and that congestion control allows
    void Close(uint32_t reason, QuicTime now, const Sender& send);
    QuicTime Due() const { return ngtcp2_conn_get_expiry(m_conn); } // when to call Transmit at the latest

    // An unreliable message that congestion control holds back for longer than MaxWait is dropped.
    void Send(Bytes message, bool isReliable, QuicTime now);
    static constexpr QuicTime MaxWait = 200 * NGTCP2_MILLISECONDS;
    struct Message {
        Bytes Data;
        bool IsReliable;
    };
    std::vector<Message> Received; // for the caller to take
    void* Owner = nullptr;         // the caller's

    bool IsOpen() const { return m_isOpen; } // the handshake is complete
    bool IsOver() const { return m_isOver; }
    bool IsRefused() const { return m_isRefused; } // the server doesn't know the key
    uint32_t Reason() const { return m_reason; }   // with which the other side has closed
    bool IsWaiting() const { return m_next < m_sent.size() || !m_datagrams.empty(); } // to transmit more
    size_t Unacknowledged() const { return m_unacknowledged; } // bytes of reliable messages, sent or waiting
    int RoundTrip() const;                                     // ms, smoothed; below 0: not measured yet
    const std::string& Identity() const { return m_identity; } // of a client, once the handshake is complete
    const sockaddr_in& Address() const { return m_address; }   // where it began

  private:
    friend QuicPort;
    struct Callbacks;
    QuicConnection(QuicPort* port, const sockaddr_in& other, QuicTime now);
    void Secure(unsigned flags);
    void AddId(const ngtcp2_cid& id);
    void Fail(int error);
    void OnStream(Datagram data);
    void OnAcknowledged(uint64_t size);
    ngtcp2_ssize WriteDatagram(ngtcp2_path* path, std::span<uint8_t> out, QuicTime now);
    ngtcp2_ssize WriteStream(ngtcp2_path* path, std::span<uint8_t> out, QuicTime now, bool hasMore);

    QuicPort* const m_port; // null: a client's
    const sockaddr_in m_address;
    sockaddr_in m_own{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {}, .sin_zero = {}}; // for the library
    std::string m_identity;
    std::vector<std::string> m_ids; // under which a server's connection is found
    ngtcp2_conn* m_conn = nullptr;
    gnutls_session_int* m_session = nullptr;
    gnutls_psk_client_credentials_st* m_credentials = nullptr;
    ngtcp2_crypto_conn_ref m_self;
    bool m_isOpen = false, m_isOver = false, m_isRefused = false;
    int m_error = 0; // the library's
    uint32_t m_reason = 0;
    QuicTime m_heard; // of the other side

    struct Unsent {
        Bytes Data;
        QuicTime Since;
    };
    std::deque<Unsent> m_datagrams;  // unreliable messages
    int64_t m_stream = -1;           // to the other side
    bool m_isBlocked = false;        // by flow control, for this time
    std::deque<Bytes> m_sent;        // reliable messages until they are acknowledged
    size_t m_unacknowledged = 0;     // bytes of these
    uint64_t m_acknowledged = 0;     // bytes of the first one
    size_t m_next = 0, m_offset = 0; // the first message that isn't sent whole, and how much of it is
    Bytes m_incomplete;              // received
};

} // namespace wire
