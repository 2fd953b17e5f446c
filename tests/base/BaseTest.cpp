#include <gtest/gtest.h>

#include <latch>
#include <memory>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "base/AllocatedBytes.h"
#include "base/Event.h"
#include "base/OrderedMap.h"
#include "base/Rounding.h"
#include "base/Text.h"
#include "base/Thread.h"
#include "base/Utf16.h"

using namespace Torvane;

TEST(Text, OwnsCopiesAndRefersToLiterals) {
    char buffer[] = "engine";
    const Text copied(buffer);
    buffer[0] = 'X';
    EXPECT_EQ(copied, "engine");
    const char* literal = "off";
    const Text fromPointer(literal);
    EXPECT_EQ(fromPointer, Text("off"));
    EXPECT_NE(Text(""), Text("x"));
    Text target = "first";
    target = copied;
    Text moved = std::move(target);
    EXPECT_EQ(moved, "engine");
    EXPECT_TRUE(target.Empty());
    EXPECT_STREQ(moved.Data(), "engine");
}

TEST(Text, IsSharedBetweenThreads) {
    const Text shared(std::string("shared between threads"));
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([shared] {
            for (int n = 0; n < 20000; ++n) {
                Text copy = shared;
                ASSERT_EQ(copy.Size(), 22u);
            }
        });
    for (std::thread& thread : threads) thread.join();
}

TEST(Event, HandlersMayChangeTheListWhileTheyRun) {
    Event<int> event;
    std::string calls;
    Subscription second;
    Subscription late;
    Subscription first = event.Subscribe([&](int n) {
        calls += "a" + std::to_string(n);
        second.Reset();
        if (n == 1) late = event.Subscribe([&](int) { calls += "c"; });
    });
    second = event.Subscribe([&](int) { calls += "b"; });
    event(1);
    event(2);
    EXPECT_EQ(calls, "a1a2c");
    first.Reset();
    event(3);
    EXPECT_EQ(calls, "a1a2cc");
    EXPECT_TRUE(event.HasHandlers());
    late.Reset();
    EXPECT_FALSE(event.HasHandlers());
}

TEST(Event, OwnerMayBeDestroyedByAHandler) {
    auto event = std::make_unique<Event<>>();
    int calls = 0;
    event->Add([&] { event.reset(); });
    event->Add([&] { ++calls; });
    (*event)();
    EXPECT_FALSE(event);
    EXPECT_EQ(calls, 1);
}

TEST(Event, AThrowingHandlerKeepsNobodyFromBeingCalled) {
    Event<> event;
    int calls = 0;
    event.Add([] { throw std::runtime_error("first"); });
    event.Add([&] { ++calls; });
    EXPECT_THROW(event(), std::runtime_error);
    EXPECT_EQ(calls, 1);
}

TEST(Utf16, CountsAndCutsWholeCharacters) {
    const std::string text = "aé引😀b";
    EXPECT_EQ(Utf16Length(text), 6u);
    EXPECT_EQ(Utf16Cut(text, 3), "aé引");
    EXPECT_EQ(Utf16Cut(text, 4), "aé引");  // the next character needs two units
    EXPECT_EQ(Utf16Cut(text, 5), "aé引😀");
    EXPECT_EQ(Utf16Cut(text, 99), text);
    EXPECT_EQ(Utf16Cut("\xE5\xBC", 5), "\xE5\xBC");  // cut short, read no further
}

TEST(Rounding, TiesGoToTheEvenNeighbour) {
    EXPECT_EQ(RoundHalfEven(0.5), 0);
    EXPECT_EQ(RoundHalfEven(1.5), 2);
    EXPECT_EQ(RoundHalfEven(-2.5), -2);
    EXPECT_EQ(RoundHalfEven(-2.6), -3);
    EXPECT_EQ(RoundHalfEven(0.49999999999999994), 0);
    EXPECT_EQ(RoundHalfEven(0.125, 2), 0.12);
    EXPECT_EQ(RoundHalfEven(45.27, 1), 45.3);
}

TEST(OrderedMap, KeepsOrderAndPlaces) {
    OrderedMap<int> map;
    int& first = map.Set("v8", 1);
    for (int i = 0; i < 1000; ++i) map.Set(std::to_string(i), i);
    map.Set("v8", 2);
    EXPECT_EQ(&first, map.Find("v8"));
    EXPECT_EQ(map.begin()->Key, "v8");
    const OrderedMap<int> copy = map;
    first = 3;
    EXPECT_EQ(copy.At("v8"), 2);
    EXPECT_EQ(copy.At("999"), 999);
    EXPECT_EQ(copy.Find("i6"), nullptr);
    EXPECT_THROW(copy.At("i6"), std::out_of_range);
}

TEST(Thread, IsWaitedForAsLongAsAsked) {
    std::latch go(1);
    const Thread thread("Torvane.LongName.Thread", [&] { go.wait(); });
    EXPECT_FALSE(thread.Join(1));
    go.count_down();
    EXPECT_TRUE(thread.Join());
    testing::internal::CaptureStderr();
    EXPECT_TRUE(Thread("Bench", [] { throw std::runtime_error("no engine"); }).Join());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "error: Bench: no engine\n");
}

TEST(Thread, CountsItsOwnAllocations) {
    const std::int64_t before = AllocatedBytes();
    std::int64_t other = 0;
    // The compiler may leave out what a new expression would take.
    ::operator delete(::operator new(5000));
    EXPECT_EQ(AllocatedBytes() - before, 5000);
    Thread("Counter", [&] { other = AllocatedBytes(); }).Join();
    EXPECT_LT(other, 5000);
}
