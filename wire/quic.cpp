#include "wire/quic.h"

#include <gnutls/crypto.h>
#include <gnutls/gnutls.h>
#include <ngtcp2/ngtcp2_crypto_gnutls.h>

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "common/errors.h"
#include "wire/ngtcp2_abort.h"

#if NGTCP2_VERSION_NUM < 0x010000 // Debian 12 has 0.12, with older names
#define ngtcp2_ccerr ngtcp2_connection_close_error
#define ngtcp2_ccerr_set_application_error ngtcp2_connection_close_error_set_application_error
#define ngtcp2_ccerr_set_tls_alert ngtcp2_connection_close_error_set_transport_error_tls_alert
#define NGTCP2_CCERR_TYPE_APPLICATION NGTCP2_CONNECTION_CLOSE_ERROR_CODE_TYPE_APPLICATION
#define ngtcp2_conn_info ngtcp2_conn_stat
#define ngtcp2_conn_get_conn_info ngtcp2_conn_get_conn_stat
#endif

namespace wire {

static constexpr ngtcp2_duration IdleTimeout = 5 * NGTCP2_SECONDS, KeepAlive = NGTCP2_SECONDS;
static constexpr ngtcp2_duration TokenLifetime = 10 * NGTCP2_SECONDS;
static constexpr ngtcp2_duration AckDelay = 50 * NGTCP2_MILLISECONDS; // longer than a tick: ACKs share its packet
static constexpr size_t AckThreshold = 10;                            // received packets that trigger an ACK earlier
static constexpr uint64_t FlowWindow = 256 * 1024;                    // bytes, of the stream and the connection
static constexpr size_t IdSize = 8;

static void FillRandom(uint8_t* data, size_t size, const ngtcp2_rand_ctx* = nullptr) {
    gnutls_rnd(GNUTLS_RND_NONCE, data, size);
}
static void Check(int result) { // for calls that fail only when memory runs out
    if (result != 0) throw std::bad_alloc();
}
static gnutls_priority_t Priorities() {
    static const gnutls_priority_t all = [] {
        gnutls_priority_t out;
        Check(gnutls_priority_init(&out,
                                   "NORMAL:-VERS-ALL:+VERS-TLS1.3:-CIPHER-ALL:+AES-128-GCM:+CHACHA20-POLY1305:"
                                   "-GROUP-ALL:+GROUP-X25519:-KX-ALL:+ECDHE-PSK:%DISABLE_TLS13_COMPAT_MODE",
                                   nullptr));
        return out;
    }();
    return all;
}
static ngtcp2_cid RandomId() {
    ngtcp2_cid id;
    id.datalen = IdSize;
    FillRandom(id.data, id.datalen);
    return id;
}
static std::string IdText(const ngtcp2_cid& id) { return {reinterpret_cast<const char*>(id.data), id.datalen}; }
static Bytes ToBytes(Datagram data) {
    const auto bytes = std::as_bytes(data);
    return {bytes.begin(), bytes.end()};
}

PresharedKey::PresharedKey(std::string_view token) {
    constexpr std::string_view purpose = "QUIC pre-shared key";
    uint8_t hash[32];
    Check(gnutls_hash_fast(GNUTLS_DIG_SHA256, token.data(), token.size(), hash));
    for (const uint8_t each : hash) Identity += {"0123456789abcdef"[each >> 4], "0123456789abcdef"[each & 15]};
    Check(gnutls_hmac_fast(GNUTLS_MAC_SHA256, token.data(), token.size(), purpose.data(), purpose.size(), hash));
    Secret.assign(std::begin(hash), std::end(hash));
}

static ngtcp2_path Path(sockaddr_in& own, const sockaddr_in& other) {
    return {{reinterpret_cast<sockaddr*>(&own), sizeof own},
            {reinterpret_cast<sockaddr*>(const_cast<sockaddr_in*>(&other)), sizeof other},
            nullptr};
}
static const sockaddr_in& Remote(const ngtcp2_path_storage& path) {
    return *reinterpret_cast<const sockaddr_in*>(path.path.remote.addr);
}

static std::span<const uint8_t> TokenOf(const ngtcp2_pkt_hd& head) {
#if NGTCP2_VERSION_NUM < 0x010000
    return {head.token.base, head.token.len};
#else
    return {head.token, head.tokenlen};
#endif
}
// False: it isn't an Initial packet of this protocol.
static bool ReadInitial(Datagram datagram, ngtcp2_pkt_hd& head) {
    // Clients have a zero-length connection ID. ngtcp2 before 1.4 fails if a client replaces its ID and retires it
    // twice.
    return ngtcp2_accept(&head, datagram.data(), datagram.size()) == 0 && head.version == NGTCP2_PROTO_VER_V1 &&
           head.scid.datalen == 0;
}

static ngtcp2_settings Settings(QuicTime now) {
    ngtcp2_settings settings;
    ngtcp2_settings_default(&settings);
    settings.initial_ts = now;
    settings.initial_rtt = 100 * NGTCP2_MILLISECONDS;
    settings.handshake_timeout = IdleTimeout;
    // CUBIC and Reno treat each lost packet as congestion, and mobile networks always lose some.
    settings.cc_algo = NGTCP2_CC_ALGO_BBR;
    settings.ack_thresh = AckThreshold;
    // Packets stay below MaxDatagram, but this scales the minimal congestion window, to 12,000 bytes. Two lost
    // PATH_RESPONSE packets would fill the usual 2,400. As they arm no probe timeout, nothing more could be sent.
    settings.max_tx_udp_payload_size = 5 * QuicConnection::MaxDatagram;
    settings.no_tx_udp_payload_size_shaping = 1; // else ngtcp2 1.x ignores it
    return settings;
}
static ngtcp2_transport_params Parameters() {
    ngtcp2_transport_params parameters;
    ngtcp2_transport_params_default(&parameters);
    parameters.initial_max_streams_uni = 1;
    parameters.initial_max_stream_data_uni = parameters.initial_max_data = FlowWindow;
    parameters.max_idle_timeout = IdleTimeout;
    parameters.max_ack_delay = AckDelay;
    parameters.max_datagram_frame_size = QuicConnection::MaxDatagram;
    // Leaves path MTU discovery nothing to probe. Turning it off by no_pmtud instead fails an assertion of ngtcp2 0.12
    // when a client migrates back to a former address.
    parameters.max_udp_payload_size = QuicConnection::MaxDatagram;
    return parameters;
}

struct QuicConnection::Callbacks {
    static QuicConnection& Self(void* data) { return *static_cast<QuicConnection*>(data); }

    static int OnHandshake(ngtcp2_conn* conn, void* data) {
        Self(data).m_isOpen = true;
        return ngtcp2_conn_open_uni_stream(conn, &Self(data).m_stream, nullptr) == 0 ? 0 : NGTCP2_ERR_CALLBACK_FAILURE;
    }
    // On the client. ngtcp2 crashes if the server confirms a handshake that the client hasn't finished.
    static int OnConfirmed(ngtcp2_conn*, void* data) {
        return Self(data).m_hasFinished ? 0 : NGTCP2_ERR_CALLBACK_FAILURE;
    }
    static int OnTls(ngtcp2_conn* conn, auto level, uint64_t offset, const uint8_t* bytes, size_t size, void* data) {
        // No message may follow the handshake: session tickets are off, and QUIC forbids the others. From a KeyUpdate
        // GnuTLS would derive new keys, which fails an assertion of ngtcp2 and leaks memory.
        if (!Self(data).m_isOpen) return ngtcp2_crypto_recv_crypto_data_cb(conn, level, offset, bytes, size, data);
        ngtcp2_conn_set_tls_alert(conn, GNUTLS_A_UNEXPECTED_MESSAGE);
        return NGTCP2_ERR_CRYPTO;
    }
    static int OnStream(ngtcp2_conn* conn, uint32_t, int64_t stream, uint64_t, const uint8_t* bytes, size_t size,
                        void* data, void*) {
        Self(data).OnStream({bytes, size});
        ngtcp2_conn_extend_max_stream_offset(conn, stream, size);
        ngtcp2_conn_extend_max_offset(conn, size);
        return Self(data).m_isOver ? NGTCP2_ERR_CALLBACK_FAILURE : 0;
    }
    static int OnAcknowledged(ngtcp2_conn*, int64_t, uint64_t, uint64_t size, void* data, void*) {
        Self(data).OnAcknowledged(size);
        return 0;
    }
    static int OnDatagram(ngtcp2_conn*, uint32_t, const uint8_t* bytes, size_t size, void* data) {
        Self(data).Received.push_back({ToBytes({bytes, size}), false});
        return 0;
    }
    static int NewId(ngtcp2_conn*, ngtcp2_cid* id, uint8_t* resetToken, size_t, void* data) {
        FillRandom(resetToken, NGTCP2_STATELESS_RESET_TOKENLEN); // stateless resets aren't sent
        Self(data).AddId(*id = RandomId());
        return 0;
    }
    static int RemoveId(ngtcp2_conn*, const ngtcp2_cid* id, void* data) {
        Self(data).m_listener->Connections.erase(IdText(*id));
        std::erase(Self(data).m_ids, IdText(*id));
        return 0;
    }
    static int FindSecret(gnutls_session_t session, const gnutls_datum_t* identity, gnutls_datum_t* secret) {
        QuicConnection& self = Self(static_cast<ngtcp2_crypto_conn_ref*>(gnutls_session_get_ptr(session))->user_data);
        self.m_identity.assign(reinterpret_cast<const char*>(identity->data), identity->size);
        const std::string found = self.m_listener->Secrets(self.m_identity);
        if (found.empty()) return -1;
        secret->data = static_cast<unsigned char*>(gnutls_malloc(found.size()));
        if (!secret->data) return -1;
        std::memcpy(secret->data, found.data(), secret->size = unsigned(found.size()));
        return 0;
    }
    static ngtcp2_callbacks All() {
        ngtcp2_callbacks all{};
        all.client_initial = ngtcp2_crypto_client_initial_cb;
        all.recv_client_initial = ngtcp2_crypto_recv_client_initial_cb;
        all.recv_retry = ngtcp2_crypto_recv_retry_cb;
        all.recv_crypto_data = OnTls;
        all.encrypt = ngtcp2_crypto_encrypt_cb;
        all.decrypt = ngtcp2_crypto_decrypt_cb;
        all.hp_mask = ngtcp2_crypto_hp_mask_cb;
        all.update_key = ngtcp2_crypto_update_key_cb;
        all.delete_crypto_aead_ctx = ngtcp2_crypto_delete_crypto_aead_ctx_cb;
        all.delete_crypto_cipher_ctx = ngtcp2_crypto_delete_crypto_cipher_ctx_cb;
        all.get_path_challenge_data = ngtcp2_crypto_get_path_challenge_data_cb;
        all.version_negotiation = ngtcp2_crypto_version_negotiation_cb;
        all.rand = FillRandom;
        all.handshake_completed = OnHandshake;
        all.handshake_confirmed = OnConfirmed;
        all.recv_stream_data = OnStream;
        all.acked_stream_data_offset = OnAcknowledged;
        all.recv_datagram = OnDatagram;
        all.get_new_connection_id = NewId;
        all.remove_connection_id = RemoveId;
        return all;
    }
};

QuicListener::QuicListener(SecretOf secretOf) : Secrets(std::move(secretOf)) {
    FillRandom(RetrySecret.data(), RetrySecret.size());
    Check(gnutls_psk_allocate_server_credentials(&Credentials));
    gnutls_psk_set_server_credentials_function2(Credentials, QuicConnection::Callbacks::FindSecret);
}
QuicListener::~QuicListener() { gnutls_psk_free_server_credentials(Credentials); }

QuicConnection* QuicListener::Find(Datagram datagram) const {
    ngtcp2_version_cid head;
    if (datagram.empty() || ngtcp2_pkt_decode_version_cid(&head, datagram.data(), datagram.size(), IdSize) != 0)
        return nullptr;
    const auto found = Connections.find({reinterpret_cast<const char*>(head.dcid), head.dcidlen});
    return found == Connections.end() ? nullptr : found->second;
}

Bytes QuicListener::Retry(const sockaddr_in& from, Datagram initial, QuicTime now) const {
    ngtcp2_pkt_hd head;
    if (!ReadInitial(initial, head) || !TokenOf(head).empty()) return {};
    const ngtcp2_cid id = RandomId();
    uint8_t token[NGTCP2_CRYPTO_MAX_RETRY_TOKENLEN], out[QuicConnection::MaxDatagram];
    const auto* address = reinterpret_cast<const sockaddr*>(&from);
    const ngtcp2_ssize tokenSize = ngtcp2_crypto_generate_retry_token(
        token, RetrySecret.data(), RetrySecret.size(), head.version, address, sizeof from, &id, &head.dcid, now);
    if (tokenSize < 0) return {};
    const ngtcp2_ssize size =
        ngtcp2_crypto_write_retry(out, sizeof out, head.version, &head.scid, &id, &head.dcid, token, size_t(tokenSize));
    return size < 0 ? Bytes() : ToBytes({out, size_t(size)});
}

// The other constructors delegate to this one, so that the destructor runs even if they throw.
QuicConnection::QuicConnection(QuicListener* listener, const sockaddr_in& other, QuicTime now)
    : m_listener(listener), m_address(other), m_lastReceived(now) {}

QuicConnection::QuicConnection(const sockaddr_in& server, const PresharedKey& key, QuicTime now)
    : QuicConnection(nullptr, server, now) {
    const ngtcp2_cid initial = RandomId(), own{}; // zero-length: the socket has no other connection
    const ngtcp2_path path = Path(m_local, server);
    const ngtcp2_callbacks callbacks = Callbacks::All();
    const ngtcp2_settings settings = Settings(now);
    const ngtcp2_transport_params parameters = Parameters();
    Check(ngtcp2_conn_client_new(&m_conn, &initial, &own, &path, NGTCP2_PROTO_VER_V1, &callbacks, &settings,
                                 &parameters, nullptr, this));
    Secure(GNUTLS_CLIENT);
    auto datum = [](const std::string& text) {
        return gnutls_datum_t{reinterpret_cast<unsigned char*>(const_cast<char*>(text.data())), unsigned(text.size())};
    };
    const gnutls_datum_t identity = datum(key.Identity), secret = datum(key.Secret);
    Check(gnutls_psk_allocate_client_credentials(&m_credentials));
    Check(gnutls_psk_set_client_credentials2(m_credentials, &identity, &secret, GNUTLS_PSK_KEY_RAW));
    Check(gnutls_credentials_set(m_session, GNUTLS_CRD_PSK, m_credentials));
    Check(ngtcp2_crypto_gnutls_configure_client_session(m_session));
}

QuicConnection::QuicConnection(QuicListener& listener, const sockaddr_in& client, Datagram initial, QuicTime now)
    : QuicConnection(&listener, client, now) {
    ngtcp2_pkt_hd head;
    if (!ReadInitial(initial, head)) throw common::DataError("This is no Initial packet.");
    const ngtcp2_cid own = RandomId();
    const ngtcp2_path path = Path(m_local, client);
    const ngtcp2_callbacks callbacks = Callbacks::All();
    ngtcp2_settings settings = Settings(now);
    ngtcp2_transport_params parameters = Parameters();
    parameters.original_dcid = head.dcid;
    settings.token = head.token;
#if NGTCP2_VERSION_NUM >= 0x010000
    parameters.original_dcid_present = 1;
    settings.tokenlen = head.tokenlen;
#endif
    if (const auto token = TokenOf(head); !token.empty()) {
        const auto* address = reinterpret_cast<const sockaddr*>(&client);
        if (ngtcp2_crypto_verify_retry_token(&parameters.original_dcid, token.data(), token.size(),
                                             listener.RetrySecret.data(), listener.RetrySecret.size(), head.version,
                                             address, sizeof client, &head.dcid, TokenLifetime, now) != 0)
            throw common::DataError("The Retry token is invalid.");
        parameters.retry_scid = head.dcid;
        parameters.retry_scid_present = 1;
    }
    Check(ngtcp2_conn_server_new(&m_conn, &head.scid, &own, &path, head.version, &callbacks, &settings, &parameters,
                                 nullptr, this));
    AddId(own);
    Secure(GNUTLS_SERVER);
    Check(gnutls_credentials_set(m_session, GNUTLS_CRD_PSK, listener.Credentials));
    Check(ngtcp2_crypto_gnutls_configure_server_session(m_session));
    Receive(client, initial, now);
    if (!m_isOver) AddId(*ngtcp2_conn_get_client_initial_dcid(m_conn));
}

void QuicConnection::Secure(unsigned flags) {
    m_self = {[](ngtcp2_crypto_conn_ref* self) { return static_cast<QuicConnection*>(self->user_data)->m_conn; }, this};
    Check(gnutls_init(&m_session, flags | GNUTLS_NO_TICKETS));
    gnutls_session_set_ptr(m_session, &m_self);
    Check(gnutls_priority_set(m_session, Priorities()));
    ngtcp2_conn_set_tls_native_handle(m_conn, m_session);
    if (flags == GNUTLS_CLIENT)
        // Keep-alive packets of an idle client. With their ACKs they reset the idle timeouts of both sides.
        ngtcp2_conn_set_keep_alive_timeout(m_conn, KeepAlive);
}

QuicConnection::~QuicConnection() {
    for (const std::string& id : m_ids) m_listener->Connections.erase(id);
    ngtcp2_conn_del(m_conn);
    if (m_session) gnutls_deinit(m_session);
    if (m_credentials) gnutls_psk_free_client_credentials(m_credentials);
}

void QuicConnection::AddId(const ngtcp2_cid& id) {
    m_ids.push_back(IdText(id));
    m_listener->Connections[m_ids.back()] = this;
}

int QuicConnection::RoundTrip() const {
    ngtcp2_conn_info info;
    ngtcp2_conn_get_conn_info(m_conn, &info);
    return info.min_rtt == UINT64_MAX ? -1 : int(info.smoothed_rtt / NGTCP2_MILLISECONDS);
}

void QuicConnection::Send(Bytes message, bool isReliable, QuicTime now) {
    if (!isReliable) return m_datagrams.push_back({std::move(message), now});
    const uint32_t length = htonl(uint32_t(message.size())); // precedes each message in the stream
    const size_t size = sizeof length + message.size();
    m_unacknowledged += size;
    if (m_reliable.empty()) m_lastAcknowledged = now;
    if (m_reliable.empty() || m_reliable.back().size() + size > m_reliable.back().capacity())
        m_reliable.emplace_back().reserve(std::max(MaxDatagram, size));
    Bytes& block = m_reliable.back(); // never reallocates, as ngtcp2 refers to its data
    if (m_next == m_reliable.size()) {
        --m_next;
        m_offset = block.size();
    }
    const auto* head = reinterpret_cast<const std::byte*>(&length);
    block.insert(block.end(), head, head + sizeof length);
    block.insert(block.end(), message.begin(), message.end());
}

void QuicConnection::OnStream(Datagram data) {
    const auto more = std::as_bytes(data);
    m_incomplete.insert(m_incomplete.end(), more.begin(), more.end());
    size_t at = 0;
    for (uint32_t size; m_incomplete.size() - at >= sizeof size; at += sizeof size + size) {
        std::memcpy(&size, m_incomplete.data() + at, sizeof size);
        size = ntohl(size);
        if (size > MaxReliable) return void(m_isOver = true);
        if (m_incomplete.size() - at < sizeof size + size) break;
        if (size == 0) continue; // only armed the probe timeout
        const auto begin = m_incomplete.begin() + ptrdiff_t(at + sizeof size);
        Received.push_back({Bytes(begin, begin + size), true});
    }
    m_incomplete.erase(m_incomplete.begin(), m_incomplete.begin() + ptrdiff_t(at));
}

void QuicConnection::OnAcknowledged(uint64_t size) {
    m_lastAcknowledged = m_lastReceived;
    m_unacknowledged -= size;
    m_acknowledged += size;
    while (!m_reliable.empty() && m_acknowledged >= m_reliable.front().size()) {
        m_acknowledged -= m_reliable.front().size();
        m_reliable.pop_front();
        --m_next;
    }
}

void QuicConnection::Fail(int error) {
    m_isOver = true;
    m_error = error;
    if (error != NGTCP2_ERR_DRAINING) return;
#if NGTCP2_VERSION_NUM < 0x010000
    ngtcp2_ccerr end;
    ngtcp2_conn_get_connection_close_error(m_conn, &end);
#else
    const ngtcp2_ccerr& end = *ngtcp2_conn_get_ccerr(m_conn);
#endif
    const bool isFromTls = (end.error_code & ~uint64_t(0xff)) == NGTCP2_CRYPTO_ERROR;
    if (end.type == NGTCP2_CCERR_TYPE_APPLICATION)
        m_reason = uint32_t(end.error_code);
    else
        m_isRefused = isFromTls && !m_isOpen;
}

void QuicConnection::Receive(const sockaddr_in& from, Datagram datagram, QuicTime now) try {
    if (m_isOver || datagram.empty()) return;
    // After the device was suspended, old datagrams are still in the socket, but the peer's idle timeout has passed.
    if (now - std::exchange(m_lastReceived, now) >= IdleTimeout) return Fail(NGTCP2_ERR_IDLE_CLOSE);
    const ngtcp2_path path = Path(m_local, from);
    const ngtcp2_pkt_info info{};
    const int error = ngtcp2_conn_read_pkt(m_conn, &path, &info, datagram.data(), datagram.size(), now);
    if (error != 0) Fail(error);
} catch (const Ngtcp2Aborted&) {
    Fail(NGTCP2_ERR_INTERNAL);
}

// WriteDatagram and WriteStream return NGTCP2_ERR_WRITE_MORE if the packet has room for more data, even when the peer
// refuses the data: until the packet is complete ngtcp2 allows no other call.
ngtcp2_ssize QuicConnection::WriteDatagram(ngtcp2_path* path, std::span<uint8_t> out, QuicTime now) {
    int isTaken = 0;
    const Bytes& next = m_datagrams.front().Data;
    const ngtcp2_vec data{reinterpret_cast<uint8_t*>(const_cast<std::byte*>(next.data())), next.size()};
    const bool hasMore = m_datagrams.size() > 1 || m_next < m_reliable.size();
    const uint32_t flags = hasMore ? NGTCP2_WRITE_DATAGRAM_FLAG_MORE : NGTCP2_WRITE_DATAGRAM_FLAG_NONE;
    const ngtcp2_ssize size = ngtcp2_conn_writev_datagram(m_conn, path, nullptr, out.data(), out.size(), &isTaken,
                                                          flags, 0, &data, !next.empty(), now);
    const bool isUnwanted = size == NGTCP2_ERR_INVALID_ARGUMENT || size == NGTCP2_ERR_INVALID_STATE;
    if (isTaken || isUnwanted) m_datagrams.pop_front();
    return isUnwanted ? NGTCP2_ERR_WRITE_MORE : size;
}
ngtcp2_ssize QuicConnection::WriteStream(ngtcp2_path* path, std::span<uint8_t> out, QuicTime now, bool hasMore) {
    ngtcp2_vec data[3]; // enough for a packet; ngtcp2 0.12 leaks larger frames that are acknowledged late
    size_t count = 0, offset = m_offset;
    for (size_t i = m_next; !m_isBlocked && i < m_reliable.size() && count < std::size(data); ++i, offset = 0)
        data[count++] = {reinterpret_cast<uint8_t*>(m_reliable[i].data()) + offset, m_reliable[i].size() - offset};
    ngtcp2_ssize taken = 0;
    const bool hasData = count > 0;
    const uint32_t flags = hasMore ? NGTCP2_WRITE_STREAM_FLAG_MORE : NGTCP2_WRITE_STREAM_FLAG_NONE;
    const ngtcp2_ssize size = ngtcp2_conn_writev_stream(m_conn, path, nullptr, out.data(), out.size(), &taken, flags,
                                                        hasData ? m_stream : -1, data, count, now);
    for (m_offset += size_t(std::max<ngtcp2_ssize>(taken, 0));
         m_next < m_reliable.size() && m_offset >= m_reliable[m_next].size();)
        m_offset -= m_reliable[m_next++].size();
    const bool isUnwanted = size == NGTCP2_ERR_STREAM_DATA_BLOCKED || size == NGTCP2_ERR_STREAM_SHUT_WR ||
                            size == NGTCP2_ERR_STREAM_NOT_FOUND;
    m_isBlocked |= isUnwanted;
    return isUnwanted ? NGTCP2_ERR_WRITE_MORE : size;
}

bool QuicConnection::Transmit(QuicTime now, const Sender& send) try {
    // After a change of address lost packets may fill the congestion window for good. As the peer's packets still
    // arrive, the idle timeout doesn't notice.
    if (m_isOpen && !m_reliable.empty() && now - m_lastAcknowledged >= 2 * IdleTimeout) Fail(NGTCP2_ERR_IDLE_CLOSE);
    if (!m_isOver && Due() <= now)
        if (const int error = ngtcp2_conn_handle_expiry(m_conn, now); error != 0) Fail(error);
    while (!m_datagrams.empty() && now > m_datagrams.front().Since + MaxWait) m_datagrams.pop_front();
    // DATAGRAM frames alone don't arm ngtcp2's probe timeout: if a whole congestion window of them got lost, nothing
    // would ever be sent again. So stream data, if only an empty message, goes with them before they fill the smallest
    // window, to which a change of address may shrink it.
    ngtcp2_conn_info info;
    ngtcp2_conn_get_conn_info(m_conn, &info);
    const bool isFilling = info.bytes_in_flight + m_datagrams.size() * MaxDatagram > 4 * MaxDatagram;
    bool armsTimeout = m_isOpen && isFilling && !m_datagrams.empty() && m_next == 0 && m_offset == m_acknowledged;
    if (armsTimeout && m_reliable.empty()) Send({}, true, now);
    m_isBlocked = !m_isOpen;
    uint8_t out[MaxDatagram];
    ngtcp2_path_storage to;
    ngtcp2_path_storage_zero(&to);
    bool hasSent = false;
    while (!m_isOver) {
        const bool isDatagram = m_isOpen && !m_datagrams.empty();
        const ngtcp2_ssize size = isDatagram && !armsTimeout ? WriteDatagram(&to.path, out, now)
                                                             : WriteStream(&to.path, out, now, isDatagram);
        armsTimeout = false;
        if (size == NGTCP2_ERR_WRITE_MORE) continue;
        // Path validation of a migrated client timed out. With another local port its next packet starts a new one.
        if (size == NGTCP2_ERR_NO_VIABLE_PATH)
            ++m_local.sin_port;
        else if (size < 0)
            Fail(int(size));
        if (size <= 0) break;
        send(Remote(to), {out, size_t(size)});
        hasSent = true;
        m_hasFinished = m_isOpen;
        if (m_isOpen && !HasUnsent() && size_t(size) < MaxDatagram) break;
    }
    return hasSent;
} catch (const Ngtcp2Aborted&) {
    Fail(NGTCP2_ERR_INTERNAL);
    return false;
}

void QuicConnection::Close(uint32_t reason, QuicTime now, const Sender& send) {
    m_isOver = true;
    ngtcp2_ccerr end;
    if (m_error == NGTCP2_ERR_CRYPTO)
        ngtcp2_ccerr_set_tls_alert(&end, ngtcp2_conn_get_tls_alert(m_conn), nullptr, 0);
    else if (m_error == 0 && m_isOpen)
        ngtcp2_ccerr_set_application_error(&end, reason, nullptr, 0);
    else
        return; // the peer is gone or violates the protocol
    uint8_t out[MaxDatagram];
    ngtcp2_path_storage to;
    ngtcp2_path_storage_zero(&to);
    const ngtcp2_ssize size = ngtcp2_conn_write_connection_close(m_conn, &to.path, nullptr, out, sizeof out, &end, now);
    constexpr int Copies = 3; // a CONNECTION_CLOSE isn't retransmitted
    for (int i = 0; i < Copies && size > 0; ++i) send(Remote(to), {out, size_t(size)});
}

} // namespace wire
