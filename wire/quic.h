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

// QUIC (RFC 9000) with datagrams (RFC 9221). TLS 1.3 authenticates both sides by a pre-shared key, without
// certificates.
namespace wire {

using Datagram = std::span<const uint8_t>;
using QuicTime = uint64_t; // ns
class QuicConnection;

// Derived from an access token by client and server. The identity is the token's hash and goes over the wire; the
// secret can't be computed from it.
struct PresharedKey {
    explicit PresharedKey(std::string_view token);
    std::string Identity, Secret;
};

// Shared by all connections of a server's socket.
struct QuicListener {
    using SecretOf = std::function<std::string(const std::string& identity)>; // empty: unknown identity
    explicit QuicListener(SecretOf secretOf);
    ~QuicListener();
    QuicListener(const QuicListener&) = delete;

    QuicConnection* Find(Datagram datagram) const; // by connection ID; null: unknown
    // A Retry packet, by which the client has to prove its address. Empty: it isn't an Initial packet, or has a token
    // already.
    Bytes Retry(const sockaddr_in& from, Datagram initial, QuicTime now) const;

    const SecretOf Secrets;
    std::unordered_map<std::string, QuicConnection*> Connections; // by connection ID; a connection has several
    std::array<uint8_t, 32> RetrySecret;
    gnutls_psk_server_credentials_st* Credentials = nullptr;
};

// One connection, without socket or clock: the caller passes datagrams and the time. Reliable messages share one stream
// per direction, unreliable ones are DATAGRAM frames. A client may migrate to another address.
class QuicConnection {
  public:
    static constexpr size_t MaxDatagram = NGTCP2_MAX_UDP_PAYLOAD_SIZE;              // no network fragments it
    static constexpr size_t MaxUnreliable = MaxDatagram - 32, MaxReliable = 70'000; // bytes of a message

    QuicConnection(const sockaddr_in& server, const PresharedKey& key, QuicTime now);
    // For a client's first datagram. DataError: it isn't a valid Initial packet.
    QuicConnection(QuicListener& listener, const sockaddr_in& client, Datagram initial, QuicTime now);
    ~QuicConnection();
    QuicConnection(const QuicConnection&) = delete;

    using Sender = std::function<void(const sockaddr_in& to, Datagram datagram)>;
    void Receive(const sockaddr_in& from, Datagram datagram, QuicTime now);
    // Sends whatever is due and congestion control allows; false: nothing.
    bool Transmit(QuicTime now, const Sender& send);
    void Close(uint32_t reason, QuicTime now, const Sender& send);
    QuicTime Due() const { return ngtcp2_conn_get_expiry(m_conn); } // latest time of the next Transmit

    // Unreliable messages are dropped once congestion control has held them back for MaxWait.
    void Send(Bytes message, bool isReliable, QuicTime now);
    static constexpr QuicTime MaxWait = 200 * NGTCP2_MILLISECONDS;
    struct Message {
        Bytes Data;
        bool IsReliable;
    };
    std::vector<Message> Received; // the caller empties it
    void* Owner = nullptr;         // user data

    bool IsOpen() const { return m_isOpen; } // the handshake is complete
    bool IsOver() const { return m_isOver; }
    bool IsRefused() const { return m_isRefused; } // by the server: unknown identity or wrong secret
    uint32_t Reason() const { return m_reason; }   // application error code of the peer's close
    bool HasUnsent() const { return m_next < m_reliable.size() || !m_datagrams.empty(); }
    size_t Unacknowledged() const { return m_unacknowledged; } // bytes of reliable messages, sent or not
    int RoundTrip() const;                                     // ms, smoothed; below 0: not measured yet
    const std::string& Identity() const { return m_identity; } // of a server's peer, valid once IsOpen
    const sockaddr_in& Address() const { return m_address; }   // of the peer at the handshake, before any migration

  private:
    friend QuicListener;
    struct Callbacks;
    QuicConnection(QuicListener* listener, const sockaddr_in& other, QuicTime now);
    void Secure(unsigned flags);
    void AddId(const ngtcp2_cid& id);
    void Fail(int error);
    void OnStream(Datagram data);
    void OnAcknowledged(uint64_t size);
    ngtcp2_ssize WriteDatagram(ngtcp2_path* path, std::span<uint8_t> out, QuicTime now);
    ngtcp2_ssize WriteStream(ngtcp2_path* path, std::span<uint8_t> out, QuicTime now, bool hasMore);

    QuicListener* const m_listener; // null on the client
    const sockaddr_in m_address;
    // Not the socket's real address: ngtcp2 only tells paths apart by it.
    sockaddr_in m_local{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {}, .sin_zero = {}};
    std::string m_identity;
    std::vector<std::string> m_ids; // its keys in the listener's Connections
    ngtcp2_conn* m_conn = nullptr;
    gnutls_session_int* m_session = nullptr;
    gnutls_psk_client_credentials_st* m_credentials = nullptr;
    ngtcp2_crypto_conn_ref m_self;
    bool m_isOpen = false, m_isOver = false, m_isRefused = false;
    bool m_hasFinished = false; // has sent the last message of the handshake
    int m_error = 0;            // NGTCP2_ERR_...
    uint32_t m_reason = 0;
    QuicTime m_lastReceived;
    QuicTime m_lastAcknowledged = 0; // last ACK of stream data, or the start of the wait for one

    struct Unsent {
        Bytes Data;
        QuicTime Since;
    };
    std::deque<Unsent> m_datagrams;  // unreliable messages to send
    int64_t m_stream = -1;           // outgoing stream ID
    bool m_isBlocked = false;        // the stream takes no more data in this Transmit
    std::deque<Bytes> m_reliable;    // blocks of messages, each after its length, until they are acknowledged
    size_t m_unacknowledged = 0;     // bytes in m_reliable
    uint64_t m_acknowledged = 0;     // acknowledged bytes of m_reliable's first block
    size_t m_next = 0, m_offset = 0; // first block in m_reliable that isn't fully sent, and its sent bytes
    Bytes m_incomplete;              // received part of a reliable message
};

} // namespace wire
