#include "sim/graphs/sd_core.h"

// Graph nodes that provide a constant to any number of inputs. An input can also have a constant of its own.
namespace sim::nodes {
namespace {

struct SdDefFp : SdDefinition {
    FixedNum Val;
    SdOut<sim::SdPortFP> SdPortFp;
    SD_NODE(SdDefFp, SdDefinition, Val, SdPortFp)
    void Init() override { SdPortFp = Val; }
};
struct SdDefInt : SdDefinition {
    int32_t Val = 0;
    SdOut<sim::SdPortInt> SdPortInt;
    SD_NODE(SdDefInt, SdDefinition, Val, SdPortInt)
    void Init() override { SdPortInt = Val; }
};
struct SdDefV2 : SdDefinition {
    FixedVector2 Val;
    SdOut<sim::SdPortV2> SdPortV2;
    SD_NODE(SdDefV2, SdDefinition, Val, SdPortV2)
    void Init() override { SdPortV2 = Val; }
};
struct SdDefV3 : SdDefinition {
    FixedVector3 Val;
    SdOut<sim::SdPortV3> SdPortV3;
    SD_NODE(SdDefV3, SdDefinition, Val, SdPortV3)
    void Init() override { SdPortV3 = Val; }
};

} // namespace
} // namespace sim::nodes
