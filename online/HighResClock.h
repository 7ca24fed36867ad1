#pragma once

// Seconds that never go back.
//
// The clock counts with the machine's fine counter from a base that it moves every ten seconds, before the millisecond
// tick can wrap. A counter that runs more than half a second ahead of the ticks is faulty: from then on the ticks alone
// count.

#include <atomic>
#include <cstdint>

#include "online/Counted.h"
#include "online/SpinLock.h"

namespace online {

class HighResClock : public Counted {
public:
    // Starts at 0. Before that the clock stands at 0.
    void Calibrate();
    // Only a persistent reading moves the base and can do away with the counter.
    double Read(bool persist);

    // Added to readings for those who ask for the time with it.
    std::atomic<double> offset = 0;

private:
    // What a reading starts from and changes.
    struct State {
        double last = 0;  // the greatest reading so far
        double baseTime = 0;
        uint32_t baseTicks = 0;
        uint64_t baseCounter = 0;
        bool isCalibrated = false;
        bool usesTicks = false;
    };

    double frequency = 0;
    int64_t counterPerMillisecond = 0;
    int64_t halfSecond = 0;
    SpinLock lock;  // guards the state
    State state;
};

// The clock of the process. It stands at 0 until it is started.
HighResClock& GetGlobalClock();
void StartGlobalClock();
double GlobalNow();
// Whoever drives a transport publishes the time once a turn. Lines of logs bear the published time.
void PublishGlobalTime();
double CurrentTime();  // with the clock's offset
double CurrentRawTime();

class Stopwatch {
public:
    void Start() { started = GlobalNow(); }
    double Elapsed() const { return GlobalNow() - started; }

private:
    double started = 0;
};

}  // namespace online
