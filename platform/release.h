#pragma once
// Lets a std::unique_ptr hold what a C library hands out: std::unique_ptr<CURL, Release<curl_easy_cleanup>>.
template <auto release>
struct Release {
  template <class Handle>
  void operator()(Handle* handle) const {
    release(handle);
  }
};
