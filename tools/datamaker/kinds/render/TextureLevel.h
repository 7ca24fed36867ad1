#pragma once

#include "platform/graphics/Pixels.h"
#include "tools/datamaker/DataMaker.h"

// Every level of a texture becomes a surface of its own, a part of the source. Its id, or 0.
DataID StoreLevel(DataMaker& maker, const std::string& name, uint32_t width, uint32_t height,
                  std::vector<uint32_t> pixels, platform::PixelCode code);
