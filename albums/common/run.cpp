// What a site's hooks ask of the window and of the site.
#include "albums/common/album.h"
#include "toolkit/clock.h"
#include "toolkit/html.h"
#include "visit/ahead.h"
#include "visit/helpful_user.h"
#include "visit/network.h"

static const Text nothing;

AlbumRun::AlbumRun(const AlbumSite& site, const AlbumJob& job)
    : Visit({job.host, job.http, job.pages, job.stop}, site.key, {}),
      site_(site),
      job_(job),
      options_(job.order.options),
      rows_(job.order.rows) {
  link = page_address = text("address");
}

static Outcome run_work(AlbumRun& run, const AlbumSite& site, AlbumWork work) {
  run.begin_step({});
  if (work == AlbumWork::download) return run.download();
  if (work == AlbumWork::list) return run.list();
  site.visit(run);
  return run.outcome;
}

Outcome run_album_work(const AlbumSite& site, AlbumWork work, const AlbumJob& job) {
  Network network(job.http, job.pages, job.host);
  std::vector<Text> links;
  for (const Album& album : job.order.albums) links.push_back(album.url);
  network.begin(links);
  HelpfulUser user(network);
  const AlbumJob waiting{job.order, job.host, network, user, job.folders, job.stop};
  AlbumRun run(site, waiting);
  const Outcome outcome = run_work(run, site, work);
  const bool lacks_something = outcome.failed > 0 || outcome.try_again || run.rows() == 0;
  if (const Text problem = network.problem(); lacks_something && !problem.empty()) job.host.message(problem);
  return outcome;
}

Outcome AlbumRun::list() {
  site_.list(*this);
  if (given_up()) return outcome;
  if (!flaw_.empty() && !stop_asked()) {
    status(flaw_ == incomplete ? site_.words.list_lacks + remark_ : "相册列表不完整：" + flaw_ + "。");
  } else if (!site_.albums) {
    status((stop_asked() ? "已取消分析更多的相册。"
            : rows_ == 0 ? "没有找到相册。"
                         : "分析相册完成！") +
           remark_);
  }
  if (!site_.albums) counter("当前共有 " + std::to_string(rows_) + " 个相册");
  return outcome;
}

const Text& AlbumRun::text(View option) const {
  const auto found = options_.find(option);
  return found == options_.end() ? nothing : found->second;
}

int AlbumRun::number(View option) const {
  return static_cast<int>(::number(text(option)));
}

void AlbumRun::change(View option, View text) {
  options_[Text(option)] = text;
  job_.host.change_option(Text(option), Text(text));
}

Text AlbumRun::typed_address(View scheme) {
  Text address = replace(text("address"), " ", "");
  if (!begins_with(address, "http")) address.insert(0, scheme);
  if (address != text("address")) change("address", address);
  link = page_address = address;
  return address;
}

std::vector<Album> AlbumRun::typed_albums(std::initializer_list<View> marks) {
  std::vector<Album> albums;
  Text typed;
  for (const Text& line : lines(remove_duplicate_lines(text("address")))) {
    Text address = trim(line);
    const bool names_album = contains_any(address, marks);
    if (names_album && !contains(address, "//")) address.insert(0, "http://");
    if (names_album) albums.push_back({.url = address});
    if (!names_album && contains(address, "//")) unfinished_["不属于这个网站"].push_back(address);
    typed += address + "\r\n";
  }
  change("address", typed);
  return albums;
}

AlbumRun::PageRange AlbumRun::page_range() {
  const int first = std::max(1, number("first_page")), last = std::max(1, number("last_page"));
  if (first <= last) return {first, last};
  change("first_page", std::to_string(last));
  change("last_page", std::to_string(first));
  return {last, first};
}

void AlbumRun::refuse(View message) {
  job_.host.message(Text(message));
  status({});
  give_up();
}

Text& AlbumRun::value(View name) {
  return values_[Text(name)];
}

bool AlbumRun::is_new(View address) {
  return seen_.insert(http_form(address)).second;
}

Text AlbumRun::ask(const Request& request, const Marks& marks, Lacking lacking) {
  return ask(
      request, [&](View answer) { return holds(answer, marks); }, lacking);
}

Text AlbumRun::ask(const Request& request, const AnswerTest& is_wanted, Lacking lacking) {
  return text_of(read(request, is_wanted, request.is_page ? gate_of_page(site_.gate) : site_.gate), lacking);
}

std::vector<Text> AlbumRun::ask_each(const std::vector<Address>& urls, const Marks& marks) {
  std::vector<Reading> readings;
  const auto ask = [&](std::size_t i) { return read({.url = urls[i], .is_page = true}, marks); };
  work_ahead(urls.size(), files_at_once, ask, [&](std::size_t, Reading&& reading) {
    readings.push_back(std::move(reading));
    return going();
  });
  // The pages are read only now: until all have come, relative addresses are completed against the page in
  // front of them.
  std::vector<Text> texts;
  for (Reading& reading : readings) {
    const bool is_missing = demanded_ && reading.answer.gone();  // like the picture that it would have shown
    if (is_missing) missed(reading.answer);
    missing_ += is_missing;
    texts.push_back(is_missing ? Text{} : text_of(std::move(reading), Lacking::holds));
  }
  texts.resize(urls.size());
  return texts;
}

Text AlbumRun::ask_browser(const Text& address, const Marks& marks) {
  leave_to_browser(address);  // What the client gets may be only the beginning of the page.
  const Gate whole_page{.show = [](View) { return PageRequest{.profile = {.scrolls = true}}; }};
  return text_of(read({.url = address, .is_page = true}, marks, whole_page), Lacking::holds);
}

Text AlbumRun::text_of(Reading reading, Lacking lacking) {
  const Answer& answer = reading.answer;
  const bool came = !reading.text.empty(), none = answer.gone() && !demanded_;
  const bool counts = lacking != Lacking::is_fine, matters = !came && counts && !stop_asked();
  if (came) page_address = answer.url;
  if (matters && !none && flaw_.empty()) flaw_ = incomplete;
  // Sites answer with status 200 also when a login or a password is missing, or the page is gone.
  const Text page =
      matters && answer.ok() ? json_unescape(page_bytes_to_text(answer.body, answer.type)) : Text{};
  const bool is_locked = matters && (asks_for_login(answer) || site_.gate.stands(page) ||
                                     contains_any(page, {"输入密码", "没有权限"}));
  const bool is_gone =
      matters && !is_locked &&
      (answer.gone() || contains_any(remove_scripts(page), {"不存在", "已删除", "被删除", "\"err\":404"}));
  if (is_locked) flaw_ = "需要登录或密码";
  if (matters && answer.limited()) flaw_ = "网站提示访问太频繁，请过一会儿再试";
  if (!reading.is_whole && flaw_.empty()) flaw_ = incomplete;
  if (matters || (came && counts)) all_gone_ = is_gone && all_gone_.value_or(true);
  failures_ = came || none ? 0 : failures_ + matters;
  return std::move(reading.text);
}

static constexpr int most_failures = 3;

bool AlbumRun::has_page_of(int number, int last) {
  demanded_ = true;
  return number <= last && failures_ < most_failures && going();
}

// An album's count alone can't tell its last page: sites change how many pictures a page holds, and count
// deleted ones, too.
bool AlbumRun::has_page(int number) {
  if (count_ > 0 && listed_ >= count_) return false;
  demanded_ = (number - 1) * largest_page_ < count_;
  return (brought_new_ || failures_ > 0) && failures_ < most_failures && going();
}

void AlbumRun::clear_rows() {
  rows_ = 0;
  counter({});
  job_.host.clear_rows();
}

void AlbumRun::add_rows(std::vector<Album> albums) {
  for (Album& album : albums)
    if (contains_any(album.url, {"/", ".", "?"})) album.url = complete_address(page_address, album.url);
  std::erase_if(albums, [&](const Album& album) { return !is_new(album.url); });
  brought_new_ = !albums.empty();
  const auto cover = [&](std::size_t i) {
    const Text address = ticked("no_covers") ? Text{} : complete_address(page_address, albums[i].cover);
    return address.empty() ? Bytes{} : fetch_file(address).body;
  };
  work_ahead(albums.size(), files_at_once, cover, [&](std::size_t i, const Bytes& picture) {
    Album album = albums[i];
    if (going()) add_row(album, picture);
    return going();
  });
}

void AlbumRun::add_row(Album& album, const Bytes& cover) {
  if (album.row >= 0) return;
  album.title = album.title.empty() ? name_of(album) : decode_entities(album.title);
  album.row = rows_++;
  job_.host.add_row(album, cover);
  if (folder_.empty()) return;
  change_row(album, "state", site_.words.running);
  change_row(album, "folder", path_in_text(folder_));
}

void AlbumRun::change_row(const Album& album, View column, View text) {
  if (album.row >= 0) job_.host.change_row(album.row, Text(column), Text(text));
}

void AlbumRun::log(View line) {
  job_.host.log(Text(line));
}

void AlbumRun::log_time(View what) {
  log("----------- " + datetime_to_text() + " " + Text(what) + "-----------");
}

void AlbumRun::show_browser(View address) {
  job_.host.show_browser(Text(address));
}

void AlbumRun::page_done(int number, int all) {
  job_.host.pages(100 * number / all);
}

void AlbumRun::open_page(View address) {
  job_.host.open_page(Text(address));
}

std::vector<Text> addresses_in(View entry, std::initializer_list<View> keys) {
  std::vector<Text> addresses;
  for (const View key : keys)
    if (const Text address = json_value(entry, key); !address.empty()) addresses.push_back(address);
  return addresses;
}

std::vector<Text> picture_headers(View referer) {
  return {"Accept: image/webp,*/*", "Referer: " + Text(referer)};
}
