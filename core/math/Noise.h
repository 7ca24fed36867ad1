#pragma once

// Smooth randomness along a line, for what flickers and wanders. It is the same in every run.

// Between -1 and 1, and 0 at whole numbers. Below -10000 it stays what it is there.
double Noise1D(double x);
// Octaves of it, each at `lacunarity` times the frequency of the one before and weighted by frequency^-h: as many as
// lie below `octaves`, 50 at most, and for what `octaves` has behind the point, that share of the next one.
double FractalNoise(double x, double h, double lacunarity, double octaves);
