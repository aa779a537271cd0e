#include <gtest/gtest.h>

#include "tests/sim/tables_frame.h"

namespace sim::tests {
namespace {

TEST(Tables, Load) {
    TableFrame t;
}

} // namespace
} // namespace sim::tests
