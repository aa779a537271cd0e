#include "client/framework/snowflake.h"

#include "client/framework/time_utils.h"
#include "common/errors.h"
#include "common/format.h"

namespace client {

constexpr int64_t MaxId = 31, MaxSequence = 4095;
constexpr int64_t Begin = 1514764800000; // start of the ids' time, ms on the clock of Now()

static int64_t Now() { return TimeUtils::NowLongTimeStamp() + int64_t(TimeUtils::GetOffsetHours() - 8) * 3'600'000; }

Snowflake::Snowflake(int64_t workerId, int64_t dataCenterId, int64_t sequence)
    : m_workerId(workerId), m_dataCenterId(dataCenterId), m_sequence(sequence) {
    if (workerId < 0 || workerId > MaxId)
        throw common::ArgumentError(common::Format("WorkerId must max than 0 and small than maxWorkerId-[{0}]", MaxId));
    if (dataCenterId < 0 || dataCenterId > MaxId)
        throw common::ArgumentError(
            common::Format("DataCenterId must max than 0 and small than maxDataCenterId-[{0}]", MaxId));
}

int64_t Snowflake::NextId() {
    int64_t now = Now();
    if (now == m_last) {
        m_sequence = (m_sequence + 1) & MaxSequence;
        if (m_sequence == 0)
            while (now <= m_last) now = Now();
    } else {
        m_sequence = 0;
    }
    if (now < m_last)
        throw common::InvalidOperationError(
            common::Format("Clock moved backwards. Refusing to generate id for {0}", m_last - now));
    m_last = now;
    return (now - Begin) << 22 | m_dataCenterId << 17 | m_workerId << 12 | m_sequence;
}

} // namespace client
