#pragma once
#include <cstdint>
#include <ctime>

#include "platform/text_codec.h"

std::int64_t current_time_millis();
Text datetime_to_text(std::time_t time = std::time(nullptr));  // local time, as "2024-3-5 7:4:9"
Text date_digits(std::time_t time = std::time(nullptr));       // the same without signs: "202435749"
// The local time, in a format of strftime.
Text time_stamp(const char* format, std::time_t time = std::time(nullptr));
// Shops count seconds, milliseconds or steps of 100 nanoseconds since 1970. The size of the number tells
// which.
Text unix_time_to_local_text(std::int64_t stamp);
int random_between(int low, int high);
Text random_digit_string(int count);
