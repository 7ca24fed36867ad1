#pragma once

// The looks that layouts and other sources draw with, and how their pictures get into the data files.

#include "client/render/Surface.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/uilayout/LookPainter.h"

// Of a source such as "interface.looks"; null, after telling it, when there is none. It is read once.
std::shared_ptr<const LookPainter> FindLooks(DataMaker& maker, const std::string& source);

void FillSurface(const LookCanvas& picture, Surface& surface);
