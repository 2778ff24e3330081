#pragma once
// Qt reads GIF pictures, but writes none.
#include <QImage>

#include "platform/text_codec.h"

Bytes write_gif(const QImage&);  // empty when it failed
