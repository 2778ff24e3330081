/*
 * Downloads a file as numbered byte ranges and writes them in order. The caller's thread fetches
 * piece 0 alone, because its answer decides the way on: a status of 200 brought the whole file at
 * once, a refused answer leads to one plain request straight into the file, and otherwise its
 * whole_size gives the number of pieces. The later pieces are fetched ahead by other threads while
 * the caller writes.
 */
#include "app/update/large_file.h"

#include <deque>
#include <future>

namespace {
constexpr std::int64_t piece_size = 1'048'576;
constexpr std::size_t connections = 5;
constexpr int tries = 2;

Answer fetch_piece(Http& http, const Text& url, std::int64_t number, std::stop_token stop) {
  const std::int64_t first = number * piece_size;
  const Request request{
      .url = url,
      .headers = {"Range: bytes=" + std::to_string(first) + "-" + std::to_string(first + piece_size - 1)}};
  Answer answer = http.send(request, stop);
  for (int i = 1; i < tries && answer.try_later() && !stop.stop_requested(); ++i)
    answer = http.send(request, stop);
  return answer;
}
}  // namespace

bool multi_connection_download(Http& http, const Text& url, const Path& file,
                               const std::function<void(int)>& progress, std::stop_token stop) {
  Answer piece = fetch_piece(http, url, 0, stop);
  if (piece.ok() && piece.status == 200) return write_file(file, piece.body);
  // The server sent the whole file, which is too large to be held in memory.
  if (piece.end == Answer::End::refused) return http.send({.url = url}, stop, &file).ok();

  // Rounds up: 2,500,000 bytes make 3 pieces, the last with 402,848 bytes. A size of 0 skips the
  // loop and returns false.
  const std::int64_t size = piece.whole_size, count = (size + piece_size - 1) / piece_size;
  NewFile target(file);
  std::deque<std::future<Answer>> ahead;
  for (std::int64_t done = 0, next = 1; done < count; ++done) {
    for (; next < count && ahead.size() < connections; ++next)
      ahead.push_back(std::async(std::launch::async, fetch_piece, std::ref(http), url, next, stop));
    const auto expected = std::min(piece_size, size - done * piece_size);
    if (piece.status != 206 || std::ssize(piece.body) != expected || !target.write(piece.body)) return false;
    progress(static_cast<int>((done * piece_size + expected) * 100 / size));
    // The last piece has been written. Calling front() on the empty queue would be undefined.
    if (ahead.empty()) break;
    piece = ahead.front().get();
    ahead.pop_front();
  }
  return size > 0 && target.finish();
}
