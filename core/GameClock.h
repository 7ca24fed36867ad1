#pragma once

// The client's one notion of time, in seconds as a double.
//
// Now() is the time since the program's start. It comes from the machine's fine-grained counter as long as that agrees
// with its millisecond ticks, and from the ticks for good once it does not. It never goes back on one thread.
//
// Game time is Now() plus an offset by which the server's time moves it ahead. It stands still during a frame, never
// goes back, and belongs to the main thread.

class GameClock {
public:
    // Starts the clock, once for the program however often it is called. Until then all times are 0.
    static void Init();
    // Starts it anew from 0, on the time source that is set now. No other thread may be reading it.
    static void Restart();

    static double Now();

    // Once a frame.
    static void Update();
    // Moves game time to the target at once. An earlier target changes nothing.
    static void AdvanceTo(double target);
    static double GameTime() { return gameTime; }
    // Game time without the offset.
    static double LocalTime() { return localTime; }
    static double Offset() { return offset; }

private:
    static inline double offset = 0;
    static inline double gameTime = 0;
    static inline double localTime = 0;
};
