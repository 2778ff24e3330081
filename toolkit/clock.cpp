#include "toolkit/clock.h"

#include <array>
#include <chrono>
#include <random>

std::int64_t current_time_millis() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

Text datetime_to_text(std::time_t time) {
  std::tm t{};
  localtime_r(&time, &t);
  const auto n = [](int value) { return std::to_string(value); };
  return n(t.tm_year + 1900) + "-" + n(t.tm_mon + 1) + "-" + n(t.tm_mday) + " " + n(t.tm_hour) + ":" +
         n(t.tm_min) + ":" + n(t.tm_sec);
}

Text date_digits(std::time_t time) {
  Text digits = datetime_to_text(time);
  std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
  return digits;
}

Text time_stamp(const char* format, std::time_t time) {
  std::tm t{};
  localtime_r(&time, &t);
  std::array<char, 64> text;
  return Text(text.data(), std::strftime(text.data(), text.size(), format, &t));
}

Text unix_time_to_local_text(std::int64_t stamp) {
  const std::int64_t per_second = stamp < 100'000'000'000       ? 1
                                  : stamp < 100'000'000'000'000 ? 1000
                                                                : 10'000'000;
  return datetime_to_text(static_cast<std::time_t>(stamp / per_second));
}

int random_between(int low, int high) {
  thread_local std::mt19937 source{std::random_device{}()};
  return std::uniform_int_distribution{low, high}(source);
}

Text random_digit_string(int count) {
  Text digits;
  for (int i = 0; i < count; ++i) digits += static_cast<char>('0' + random_between(0, 9));
  return digits;
}
