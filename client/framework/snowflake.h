#pragma once
#include <cstdint>

namespace client {

// Generates ids that are unique across workers: time, data centre, worker, and a counter within the millisecond.
class Snowflake {
  public:
    Snowflake(int64_t workerId, int64_t dataCenterId, int64_t sequence = 0); // ArgumentError: an id outside 0 to 31
    int64_t NextId();

  private:
    int64_t m_workerId, m_dataCenterId, m_sequence;
    int64_t m_last = -1; // time of the last id, ms
};

} // namespace client
