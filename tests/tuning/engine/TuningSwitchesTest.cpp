#include "tuning/engine/TuningSwitches.h"

#include <gtest/gtest.h>

#include "physics/values/JsMath.h"

using namespace Torvane::Tuning;

TEST(TuningSwitches, ChangeTheirRules) {
    const TuningSwitches off, on{.InputLimits = true, .QuickStart = true};
    EXPECT_EQ(off.StartHoldMs(30), 30);
    EXPECT_EQ(on.StartHoldMs(700), 385);
    EXPECT_EQ(on.StartHoldMs(30), 16);  // 16.5 goes to the even neighbour
    EXPECT_EQ(on.StartHoldMs(10), 6);
    EXPECT_FALSE(on.TooLarge(1e9));
    EXPECT_TRUE(on.TooLarge(-1e9 - 1));
    EXPECT_FALSE(on.TooLarge(Torvane::Physics::JsMath::NaN));
    EXPECT_FALSE(off.TooLarge(1e12));
}
