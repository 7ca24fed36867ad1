#pragma once

// The text of what a wave is made of, in this order:
//
//     noise [ ... ]  grains [ ... ]  strike [ ... ]  voice [ ... ]    # any number of each
//     echo [ 1.5 -12 ]                                                # of all so far: how long, and how loud
//
// The tables in WaveRecipe.cpp show what each of them may say, and WaveMaker.h what that means.

#include "tools/datamaker/kinds/sound/WaveMaker.h"

class PFileNode;

// False when the node is no part of a recipe. What is wrong within it is reported there.
bool AddToWave(PFileNode& node, WaveMaker& wave);
