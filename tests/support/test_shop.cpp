/*
 * Runs a small web server on the loopback address that plays every host, plain and encrypted on
 * one port. One thread accepts connections and each connection gets a thread that reads a request,
 * finds a reply, records both and sends it. A reply comes from the guard, a one-time rule, a
 * lasting rule, a file of a shop folder or made-up media, in that order, else it is a 404. Tests
 * change rules and read records from their own thread, so one mutex guards what they share with
 * the connections.
 */
#include "tests/support/test_shop.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <signal.h>
#include <strings.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <ostream>
#include <set>
#include <thread>
#include <utility>

#include "tests/support/test_certificates.h"
#include "tests/support/test_picture.h"

namespace {

Text lower(View text) {
  Text low(text);
  std::transform(low.begin(), low.end(), low.begin(), [](unsigned char c) { return std::tolower(c); });
  return low;
}

struct Address {
  Text place;               // host/path
  std::vector<Text> query;  // "name=value" parts

  explicit Address(View text) {
    // A "://" behind the question mark belongs to a value in the query and stays.
    if (const auto scheme = text.find("://"); scheme < text.find('?')) text.remove_prefix(scheme + 3);
    const auto question = std::min(text.find('?'), text.size());
    place = text.substr(0, question);
    if (place.find('/') == Text::npos) place += '/';
    if (place.back() == '/') place += "index.html";
    // Each turn drops the "?" or "&" in front, then takes the text up to the next "&".
    for (text.remove_prefix(question); !text.empty();) {
      text.remove_prefix(1);
      query.emplace_back(text.substr(0, text.find('&')));
      text.remove_prefix(query.back().size());
      // A file name holds no slash.
      for (std::size_t at = 0; (at = query.back().find('/', at)) != Text::npos;)
        query.back().replace(at, 1, "%2F");
    }
  }

  // The asked address may have more parts, in another order. A rule with "x=1" answers "y=2&x=1",
  // and a rule without a query answers every query at its place.
  bool answers(const Address& asked) const {
    return place == asked.place && std::all_of(query.begin(), query.end(), [&](const Text& part) {
             return std::find(asked.query.begin(), asked.query.end(), part) != asked.query.end();
           });
  }
};

// What a form posts tells as much as a query.
Address address_of(const SeenRequest& request) {
  // An empty body adds an empty part to the query. That changes no match, because answers looks
  // only for the parts of the rule.
  const View joint = request.path.find('?') == Text::npos ? "?" : "&";
  return Address(request.host + request.path + Text(joint) + request.body);
}

struct Rule {
  Address address;
  Reply reply;
};

const struct {
  View ending, type;
} known_types[] = {
    {".html", "text/html"},        {".htm", "text/html"},
    {".json", "application/json"}, {".js", "application/javascript"},
    {".css", "text/css"},          {".xml", "text/xml"},
    {".txt", "text/plain"},        {".jpg", "image/jpeg"},
    {".jpeg", "image/jpeg"},       {".png", "image/png"},
    {".gif", "image/gif"},         {".webp", "image/webp"},
    {".mp4", "video/mp4"},         {".flv", "video/x-flv"},
};

// The ending of the place counts first, in either case of letters. Otherwise the content decides:
// a bracket or brace after blanks means JSON, the first two bytes of a JPEG mean a picture, and
// the rest, even an empty body, is HTML.
Text type_of(View place, View body) {
  for (const auto& known : known_types) {
    if (lower(place).ends_with(known.ending)) return Text(known.type);
  }
  const auto first = body.find_first_not_of(" \t\r\n");
  const char begin = first == View::npos ? '\0' : body[first];
  return begin == '{' || begin == '['   ? "application/json"
         : body.starts_with("\xFF\xD8") ? "image/jpeg"
                                        : "text/html";
}

bool is_text(View type) {
  return !type.starts_with("image/") && !type.starts_with("video/");
}

// Matches names that begin with "gb", such as gb2312 and gbk, and looks only at the first 2000
// bytes.
bool declares_gbk(View page) {
  const Text head = lower(page.substr(0, 2000));
  return head.find("charset=gb") != Text::npos || head.find("charset=\"gb") != Text::npos;
}

// For a body of 10 bytes, "bytes=4-99" gives 6 bytes and "Content-Range: bytes 4-9/10". A range
// without an end, or one that begins behind the body, leaves the reply whole.
void send_only_part(Reply& reply, const Text& range) {
  std::size_t first = 0, last = 0;
  if (std::sscanf(range.c_str(), "bytes=%zu-%zu", &first, &last) != 2 || first >= reply.body.size()) return;
  last = std::min(last, reply.body.size() - 1);
  reply.status = 206;
  // Needs the size of the whole body, so it comes before the cut.
  reply.headers.push_back("Content-Range: bytes " + std::to_string(first) + "-" + std::to_string(last) + "/" +
                          std::to_string(reply.body.size()));
  reply.body = reply.body.substr(first, last - first + 1);
}

// The file of a folder host/path that answers a request, by the rules of TestShop::answer; empty: there is
// none. Each disk lists files in an order of its own, so names decide between equal ones.
Path find_file(const Path& root, const Address& asked) {
  Path place = root / asked.place;
  if (std::filesystem::is_directory(place)) place /= "index.html";
  // Pairs compare by the number of query parts first and by path second. The empty path loses to
  // every file.
  std::pair<std::size_t, Path> best;  // by the parts of its query
  std::error_code none;
  for (const auto& entry : std::filesystem::directory_iterator(place.parent_path(), none)) {
    Path name = entry.path().filename();
    // "list.html?x=1.gbk" is matched as "list.html?x=1"; the ending only tells the encoding.
    if (name.extension() == ".gbk") name = name.stem();
    Address own(asked.place);
    // The file name is read as an address to get its query parts. The place is copied from the
    // asked one, so the file's own name is compared separately below.
    own.query = Address("host/" + name.string()).query;
    const Text file_place = name.string().substr(0, name.string().find('?'));
    if (!entry.is_regular_file() || file_place != place.filename() || !own.answers(asked)) continue;
    best = std::max(best, {own.query.size(), entry.path()});
  }
  return best.second;
}

Reply reply_from_file(const Path& file, const Address& asked) {
  Reply reply{.body = read_file(file).value_or("")};
  // An empty file stands for a picture, made from the place so that each address has other bytes.
  if (reply.body.empty()) return {.body = test_picture(400, 300, asked.place), .type = "image/jpeg"};
  reply.type = type_of(asked.place, reply.body);
  const bool gbk = file.extension() == ".gbk" || declares_gbk(reply.body);
  // Only text is encoded; the bytes of a picture or video must stay as they are.
  if (is_text(reply.type) && gbk) reply.body = gbk_bytes(clean_text(reply.body));
  return reply;
}

// Pages name more pictures and videos than anyone wants to put into a folder: these are made up, in the size
// that the address tells ("…_60x60.jpg").
std::optional<Reply> made_up_media(const Address& asked) {
  // With no body given, only the ending can make it media. Other addresses count as text and get
  // nothing here.
  const Text type = type_of(View(asked.place).substr(0, asked.place.find('!')), {});  // "a.jpg!/format/jpg"
  if (type.starts_with("video/"))
    return Reply{.body = Bytes("\0\0\0\x18"
                               "ftypmp42",
                               12) +
                         asked.place};
  if (is_text(type)) return std::nullopt;
  int width = 400, height = 300;
  const View name = View(asked.place).substr(asked.place.rfind('/'));
  // Tries each "x" with the digits before it, and the last size that fits wins:
  // "a_60x60.jpg_30x20.jpg" gives 30 by 20. A number of more than four digits before the "x"
  // doesn't fit.
  for (auto at = name.find('x'); at != View::npos; at = name.find('x', at + 1)) {
    const auto begin = name.find_last_not_of("0123456789", at - 1) + 1;
    int w = 0, h = 0;
    if (std::sscanf(name.data() + begin, "%4dx%4d", &w, &h) == 2 && w > 0 && h > 0) width = w, height = h;
  }
  return Reply{.body = test_picture(width, height, asked.place), .type = "image/jpeg"};
}

// One connection, plain or encrypted: the first byte tells.
class Wire {
 public:
  Wire(int socket, SSL_CTX* context) : socket_(socket) {
    const int yes = 1;
    ::setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    unsigned char first = 0;
    // The peek leaves the byte in the socket, where the TLS handshake or the first read still
    // needs it. 0x16 begins a TLS handshake record.
    if (::recv(socket, &first, 1, MSG_PEEK) != 1 || first != 0x16) return;
    tls_ = SSL_new(context);
    SSL_set_fd(tls_, socket);
    usable_ = SSL_accept(tls_) == 1;
  }
  ~Wire() {
    // A closing message can follow only a handshake that succeeded. The socket stays open here;
    // serve closes it.
    if (tls_ && usable_) SSL_shutdown(tls_);
    SSL_free(tls_);
  }
  Wire(const Wire&) = delete;
  Wire& operator=(const Wire&) = delete;

  bool secure() const { return tls_; }

  // False when the client has closed, on an error, or after a failed handshake.
  bool read_more(Bytes& buffer) {
    char part[16384];
    const long size = !usable_ ? 0
                      : tls_   ? SSL_read(tls_, part, sizeof part)
                               : ::recv(socket_, part, sizeof part, 0);
    if (size > 0) buffer.append(part, static_cast<std::size_t>(size));
    return size > 0;
  }

  // One call may take just part of the bytes, so it goes on with the rest. After a failure, later
  // reads and writes do nothing.
  void write(View bytes) {
    while (usable_ && !bytes.empty()) {
      const long size = tls_ ? SSL_write(tls_, bytes.data(), static_cast<int>(bytes.size()))
                             : ::send(socket_, bytes.data(), bytes.size(), 0);
      usable_ = size > 0;
      if (usable_) bytes.remove_prefix(static_cast<std::size_t>(size));
    }
  }

 private:
  int socket_;
  SSL* tls_ = nullptr;
  bool usable_ = true;
};

// The buffer outlives the call: bytes behind this request are the start of the next one. When the
// connection ends too early, what came so far stays in it.
std::optional<SeenRequest> read_request(Wire& wire, Bytes& buffer) {
  std::size_t end;
  while ((end = buffer.find("\r\n\r\n")) == Bytes::npos) {
    if (!wire.read_more(buffer)) return std::nullopt;
  }
  SeenRequest request{.secure = wire.secure()};
  const auto method = buffer.find(' '), path = buffer.find(' ', method + 1);
  request.method = buffer.substr(0, method);
  request.path = buffer.substr(method + 1, path - method - 1);
  // Begins behind the request line. The last header ends at `end`, so the loop stops before the
  // blank line.
  for (auto at = buffer.find("\r\n") + 2; at < end;) {
    const auto next = buffer.find("\r\n", at);
    request.headers.push_back(buffer.substr(at, next - at));
    at = next + 2;
  }
  request.host = request.header("Host");
  // Rules and folders name hosts without a port.
  request.host = request.host.substr(0, request.host.find(':'));
  // A missing header reads as an empty text, which gives 0: no body.
  const std::size_t length = std::strtoull(request.header("Content-Length").c_str(), nullptr, 10);
  buffer.erase(0, end + 4);
  while (buffer.size() < length) {
    if (!wire.read_more(buffer)) return std::nullopt;
  }
  request.body = buffer.substr(0, length);
  buffer.erase(0, length);
  return request;
}

// Port 0 lets the system choose a free one. If a wanted port is taken, it tries again with 0; -1
// means that this failed too.
int listen_on(int port) {
  const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), yes = 1;
  ::setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  address.sin_port = htons(static_cast<std::uint16_t>(port));
  if (::bind(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
      ::listen(socket, 128) == 0) {
    return socket;
  }
  ::close(socket);
  return port == 0 ? -1 : listen_on(0);
}

int port_of(int socket) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  ::getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin_port);
}

}  // namespace

Path shops() {
  return u8"" KOLVANE_SHOPS;  // whatever letters the path has
}

// The name matches in either case of letters and must fill all before the colon. A missing header
// gives an empty text.
Text SeenRequest::header(View name) const {
  for (const Text& line : headers) {
    const auto colon = line.find(": ");
    if (colon == name.size() && ::strncasecmp(line.data(), name.data(), colon) == 0)
      return line.substr(colon + 2);
  }
  return {};
}

std::ostream& operator<<(std::ostream& out, const SeenRequest& request) {
  return out << request.status << ' ' << request.method << ' ' << request.host << request.path
             << (request.body.empty() ? "" : "  ") << request.body;
}

struct TestShop::Server {
  explicit Server(const std::string& site) {
    ::signal(SIGPIPE, SIG_IGN);
    if (!site.empty()) {
      roots.push_back(shops() / site);
    } else {
      std::error_code none;
      for (const auto& entry : std::filesystem::directory_iterator(shops(), none))
        roots.push_back(entry.path());
      std::ranges::sort(roots, std::greater());  // "jd_today", whose pages are newer, before "jd"
    }
    context = SSL_CTX_new(TLS_server_method());
    SSL_CTX_set_tlsext_servername_arg(context, this);
    // The client names its host during the handshake, so the certificate is chosen there.
    SSL_CTX_set_tlsext_servername_callback(
        context,
        +[](SSL* tls, int*, void* self) { return static_cast<Server*>(self)->choose_certificate(tls); });
    // A browser learns its test port only once in a process.
    static int port = 0;
    listener = listen_on(port);
    port = port_of(listener);
    // Comes last, since the thread uses the listener, context and roots at once.
    accepting = std::thread([this] { accept_all(); });
  }

  ~Server() {
    {
      const std::lock_guard lock(mutex);
      closing = true;
      // Wakes threads that wait in a read or write. They still use their sockets, so each closes
      // its own.
      for (const int socket : open) ::shutdown(socket, SHUT_RDWR);
    }
    closed.notify_all();
    ::shutdown(listener, SHUT_RDWR);
    // Once this thread has ended, serving can't grow while its threads are joined.
    accepting.join();
    for (std::thread& thread : serving) thread.join();
    ::close(listener);
    SSL_CTX_free(context);
  }

  int choose_certificate(SSL* tls) {
    const char* name = SSL_get_servername(tls, TLSEXT_NAMETYPE_host_name);
    // A client that asks by number sends no host name.
    const std::string host = name ? name : "127.0.0.1";
    const std::lock_guard lock(mutex);
    TestCertificates::instance().use(tls, wrong_certificates.contains(host) ? "another.example" : host);
    return SSL_TLSEXT_ERR_OK;
  }

  void accept_all() {
    for (int socket; (socket = ::accept4(listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
      const std::lock_guard lock(mutex);
      // This connection came too late to be shut down with the others, so it must not get a
      // thread.
      if (closing) {
        ::close(socket);
        return;
      }
      ++connections;
      open.insert(socket);
      serving.emplace_back([this, socket] { serve(socket); });
    }
  }

  void serve(int socket) {
    Bytes buffer;
    {
      // The wire ends in this inner block, because its closing message needs a socket that is
      // still open.
      Wire wire(socket, context);
      bool kept = true;
      while (kept) {
        const auto request = read_request(wire, buffer);
        if (!request) break;
        kept = send_reply(wire, *request, reply_to(*request));
      }
    }
    const std::lock_guard lock(mutex);
    // What never became a whole request is kept for texts().
    if (!buffer.empty()) texts.push_back(buffer);
    // Removed and closed under one lock, so the destructor can't shut down a socket number that
    // already belongs to something else.
    open.erase(socket);
    ::close(socket);
  }

  Reply reply_to(const SeenRequest& request) {
    std::unique_lock lock(mutex);
    // The guard runs with the mutex held, so it must not call methods of TestShop that lock it.
    // Its reply leaves one-time rules unused.
    const std::optional<Reply> refusal = guard ? guard(request) : std::nullopt;
    Reply reply = refusal ? *refusal : find_reply(address_of(request));
    if (reply.parts) send_only_part(reply, request.header("Range"));
    // Recorded before the delay, so a test can see a request whose answer is still on its way.
    seen.push_back(request);
    seen.back().status = reply.status;
    if (log) *log << seen.back() << std::endl;
    // Waiting releases the mutex, so other connections go on meanwhile. Closing the server ends
    // the wait early.
    closed.wait_for(lock, latency + reply.delay, [this] { return closing; });
    return reply;
  }

  Reply find_reply(const Address& asked) {
    const auto fits = [&](const Rule& rule) { return rule.address.answers(asked); };
    // The oldest fitting rule is used first and then removed, so several for one address answer in
    // the order they were added.
    if (const auto rule = std::find_if(one_time.begin(), one_time.end(), fits); rule != one_time.end()) {
      const Reply reply = rule->reply;
      one_time.erase(rule);
      return reply;
    }
    const Rule* best = nullptr;
    for (const Rule& rule : rules) {
      // The rule with the most query parts wins, and among equals the latest. So "a?x=1" goes
      // before "a", and a test can replace an answer by adding it again.
      if (fits(rule) && (!best || rule.address.query.size() >= best->address.query.size())) best = &rule;
    }
    if (best) return best->reply;
    for (const Path& root : roots) {
      if (const Path file = find_file(root, asked); !file.empty()) return reply_from_file(file, asked);
    }
    return made_up_media(asked).value_or(Reply{.status = 404, .body = "<html>404 Not Found</html>"});
  }

  // False when the connection ends with this answer.
  bool send_reply(Wire& wire, const SeenRequest& request, const Reply& reply) {
    const Text type = reply.type.empty() ? type_of(address_of(request).place, reply.body) : reply.type;
    using enum Reply::Fault;
    Bytes bytes = "HTTP/1.1 " + std::to_string(reply.status) + " Answer\r\nContent-Type: " + type + "\r\n";
    // Without a length, only the end of the connection marks the end of the body.
    if (reply.fault != hang_up) bytes += "Content-Length: " + std::to_string(reply.body.size()) + "\r\n";
    for (const Text& line : reply.headers) bytes += line + "\r\n";
    bytes += "\r\n";
    View body = reply.body;
    const bool whole = reply.fault == none || reply.fault == trickle;
    // Half of the body goes out, while a length in the header still tells the full size.
    if (!whole) body = body.substr(0, body.size() / 2);
    if (reply.fault == trickle) {
      // 1000 bytes make parts of 51: 19 of them with a pause after each, about 1.9 seconds, then
      // the last 31 bytes.
      const std::size_t part = body.size() / 20 + 1;
      // Sends the headers first and empties bytes, so that the write below adds only the rest of
      // the body.
      for (wire.write(std::exchange(bytes, {})); body.size() > part; body.remove_prefix(part)) {
        wire.write(body.substr(0, part));
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
      }
    }
    wire.write(bytes.append(body));
    if (reply.fault == stall) {
      for (Bytes ignored; wire.read_more(ignored);) ignored.clear();  // until the client gives up
    }
    return whole;
  }

  // These three are set before the first thread starts and then only read, so they need no lock.
  std::vector<Path> roots;
  SSL_CTX* context = nullptr;
  int listener = -1;

  std::mutex mutex;  // guards all below
  std::condition_variable closed;
  bool closing = false;
  std::vector<Rule> one_time, rules;
  std::set<std::string> wrong_certificates;
  std::function<std::optional<Reply>(const SeenRequest&)> guard;
  std::chrono::milliseconds latency{};
  std::ostream* log = nullptr;
  std::vector<SeenRequest> seen;
  std::vector<Bytes> texts;
  int connections = 0;
  std::set<int> open;

  std::thread accepting;
  std::vector<std::thread> serving;
};

// The server must listen already, because the variable tells its port.
TestShop::TestShop(const std::string& site) : server_(std::make_unique<Server>(site)) {
  ::setenv("KOLVANE_TEST_SHOP", environment().c_str(), 1);
}

TestShop::~TestShop() {
  ::unsetenv("KOLVANE_TEST_SHOP");
}

std::string TestShop::environment() const {
  const std::string port = std::to_string(port_of(server_->listener));
  // The port stands twice because it takes plain and encrypted connections alike.
  return port + ":" + port + ":" + TestCertificates::instance().authority_file();
}

// The type is told from the text as given, before a page that declares GBK is encoded.
void TestShop::page(View address, View text) {
  const Text type = type_of(Address(address).place, text);
  answer(address, {.body = declares_gbk(text) ? gbk_bytes(text) : Bytes(text), .type = type});
}

void TestShop::answer(View address, Reply reply) {
  const std::lock_guard lock(server_->mutex);
  server_->rules.push_back({Address(address), std::move(reply)});
}

void TestShop::once(View address, Reply reply) {
  const std::lock_guard lock(server_->mutex);
  server_->one_time.push_back({Address(address), std::move(reply)});
}

void TestShop::redirect(View address, View to) {
  answer(address, {.status = 302, .headers = {"Location: " + Text(to)}});
}

void TestShop::set_guard(std::function<std::optional<Reply>(const SeenRequest&)> guard) {
  const std::lock_guard lock(server_->mutex);
  server_->guard = std::move(guard);
}

void TestShop::set_latency(std::chrono::milliseconds latency) {
  const std::lock_guard lock(server_->mutex);
  server_->latency = latency;
}

// Counts for handshakes from now on; open connections keep the certificate they have.
void TestShop::set_wrong_certificate(View host) {
  const std::lock_guard lock(server_->mutex);
  server_->wrong_certificates.emplace(host);
}

// Only the address is kept, so the stream must outlive the server.
void TestShop::set_log(std::ostream& log) {
  const std::lock_guard lock(server_->mutex);
  server_->log = &log;
}

std::vector<SeenRequest> TestShop::requests() const {
  const std::lock_guard lock(server_->mutex);
  return server_->seen;
}

std::vector<Bytes> TestShop::texts() const {
  const std::lock_guard lock(server_->mutex);
  return server_->texts;
}

// Matches as a rule does: an address without a query counts requests with every query, and posted
// parts count like query parts. requests() takes the lock itself.
int TestShop::requests_for(View address) const {
  const Address wanted(address);
  const auto all = requests();
  return static_cast<int>(std::count_if(all.begin(), all.end(), [&](const SeenRequest& request) {
    return wanted.answers(address_of(request));
  }));
}

// Counts accepted connections, not requests: a client that keeps one open adds 1 for all it asks
// there.
int TestShop::connections() const {
  const std::lock_guard lock(server_->mutex);
  return server_->connections;
}
