#include "visit/visit.h"

#include <algorithm>
#include <random>
#include <thread>

#include "platform/socket.h"
#include "toolkit/film.h"
#include "toolkit/picture.h"
#include "visit/alibaba.h"
#include "visit/refusals.h"

namespace {

// A server that hangs is asked twice, however often one that answers would be.
using Clock = std::chrono::steady_clock;
Clock::time_point latest_try() {
  return Clock::now() + std::chrono::seconds(45);
}

Text unguessable_id() {
  std::random_device source;
  Text id;
  for (int i = 0; i < 4; ++i) id += std::to_string(source());
  return id;
}

constexpr int most_tries = 3, tries_for_page = 2, most_windows = 3;
constexpr int forbidden = 403, no_more = 410, too_many_questions = 429;
constexpr std::chrono::milliseconds between_tries{500};

bool is_wall(View piece) {
  return has_password_field(piece) || is_alibaba_wall(piece) || is_check(piece);
}

// It may come as a JSON string, and begin with plain words.
bool is_html(View text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  if (text.starts_with('"')) text.remove_prefix(1);
  // Listings begin with "[Free shipping]", too.
  const bool is_json =
      text.starts_with('{') || text.starts_with("[{") || text.starts_with("[\"") || text.starts_with("[]");
  return text.starts_with('"') || (!is_json && contains_any(text, {"<", "\\u003c"}, Case::any));
}

bool is_style_sheet(View text) {
  const std::size_t begin = text.find_first_not_of(" \t\r\n");
  return begin != View::npos && View("{[<").find(text[begin]) == View::npos && contains(text, "{");
}

// Half a page: it broke off where only the server's hanging up tells that this is all.
bool lacks_end(const Answer& answer) {
  if (answer.sure_end || !answer.ok()) return false;
  const Text page = trim(page_bytes_to_text(answer.body, answer.type));
  return (begins_with(page, "<html") || begins_with(page, "<!doctype")) &&
         !contains(page, "</html", Case::any);
}

// A site that doesn't answer at all, or is out of order, gives the browser nothing either. Two sites tell
// programs that a page is gone which browsers get.
bool browser_may_help(const Answer& answer) {
  return answer.end == Answer::End::whole && !answer.limited() &&
         (answer.ok() || answer.refused() || answer.may_stand_over_check() ||
          (answer.gone() && contains_any(answer.url, {".amazon.", ".xiaohongshu."})));
}

// What a site refuses in words gets the status that says the same, so that nobody asks for it again.
void set_status(Answer& answer, Refusal refusal) {
  if (is_limit(refusal)) answer.status = too_many_questions;
  if (refusal == Refusal::gone) answer.status = no_more;
}

// What came of a page in the browser.
Reading reading_of(BrowserPage page) {
  Reading reading{.answer = {.status = page.status, .url = page.address}};
  if (page.end == BrowserPage::End::ready) {
    reading.text = std::move(page.source);
    reading.is_whole = page.is_whole;
    reading.answer.status = 200;  // The user may have passed a check that came with another status.
  } else if (page.end == BrowserPage::End::closed) {
    reading.answer.status = forbidden;
  } else {
    reading.refusal = refusal_of(reading.answer, page.source);
    set_status(reading.answer, reading.refusal);
    if (reading.answer.ok() && is_login_address(page.address)) reading.answer.status = forbidden;
    if (reading.answer.ok()) reading.answer.end = Answer::End::broken;  // Something else came.
  }
  return reading;
}

}  // namespace

bool holds(View answer, const Marks& marks) {
  return std::ranges::any_of(marks, [&](const Text& mark) {
    if (mark == any_html) return is_html(answer) && !is_wall(answer) && !is_notice(answer);
    if (mark == any_style_sheet) return is_style_sheet(answer);
    return !mark.empty() && contains(answer, mark);
  });
}

Gate gate_of_page(const Gate& gate) {
  return {.stands = gate.stands, .show = [show = gate.show](View page) {
            return PageRequest{.profile = {.hint = show(page).profile.hint}};
          }};
}

bool asks_for_login(const Answer& answer) {
  if (!answer.ok()) return false;
  const Text page = page_bytes_to_text(answer.body, answer.type);
  return is_login_address(answer.url) || is_alibaba_wall(page) || is_check(page) ||
         has_login_in_title(page) || (is_bare(page) && has_password_field(page));
}

void VisitHost::pause(std::chrono::milliseconds time, const std::stop_token& stop) {
  constexpr std::chrono::milliseconds step{10};
  for (; time.count() > 0 && !stop.stop_requested(); time -= step)
    std::this_thread::sleep_for(std::min(step, time));
}

Visit::Visit(const VisitRun& run, View key, View link)
    : link(link),
      page_address(link),
      run_(run),
      cookies_(run.http.cookies().hold()),
      http_(run.http),
      key_(key),
      settings_(run.host.settings()) {}

Answer Visit::send(Request request) {
  const bool is_own = request.url.is_own;
  request.url = complete_address(page_address, request.url);
  // Who names a link wants to read the pages of its host.
  request.url.is_own = is_own || (!request.login_hosts && host_of(request.url) == host_of(link));
  request = named_by_page(std::move(request));
  if (request.way && !page_address.empty()) request.headers.push_back("Referer: " + page_address);
  const auto ask = [&] {
    return request.way ? request.way(http_, request, run_.stop) : http_.send(request, run_.stop, nullptr);
  };
  const Answer answer = ask();
  return lacks_end(answer) ? ask() : answer;  // Some pages never have one.
}

// All others but the link and the hosts in the section 网址设置, which the user named himself.
Request Visit::named_by_page(Request request) const {
  const Text host = host_of(request.url);
  const bool by_user = request.url == link || std::ranges::any_of(settings_.services, [&](const auto& own) {
                         return host_of(own.second) == host;
                       });
  if (!by_user) request.page = page_address;
  return request;
}

Reading Visit::read(const Request& request, const Marks& marks, const Gate& gate) {
  return read(
      request, [&](View answer) { return holds(answer, marks); }, gate);
}

Reading Visit::read(const Request& request, const AnswerTest& is_wanted, const Gate& gate) {
  const Text address = complete_address(page_address, request.url);
  if (run_.sites->rests(address)) {
    if (!outcome.page_found) outcome.pauses = 0;  // Nothing was asked.
    return {.answer = {.status = too_many_questions, .url = address}, .refusal = Refusal::too_often};
  }
  Reading reading =
      request.is_page ? read_page(request, address, is_wanted, gate) : ask_client(request, is_wanted, gate);
  if (reading.answer.limited()) {
    run_.sites->note_limit(address, reading.refusal == Refusal::may_be_check);
    reading.refusal = Refusal::too_often;
  }
  return reading;
}

// The client asks first, unless the site has refused it such a page before.
Reading Visit::read_page(const Request& request, const Text& address, const AnswerTest& is_wanted,
                         const Gate& gate) {
  const AnswerTest is_there = [&](View page) {
    return !(request.has_own_data ? has_check_as_title(page) : is_check(page)) && is_wanted(page);
  };
  if (request.only_in_browser) {
    BrowserPage shown = open_page(request, gate.show({}), is_there, gate);
    // Known by what it shows alone, the page of an error may pass for the wanted one.
    if (shown.end == BrowserPage::End::ready && shown.status >= 400) shown.end = BrowserPage::End::timed_out;
    return reading_of(std::move(shown));
  }
  const Text site = site_of(host_of(address));
  const bool is_of_the_site =
      request.url.is_own || site == site_of(host_of(link)) || site == site_of(host_of(page_address));
  const bool asks_client = !is_of_the_site || !run_.sites->wants_browser(address);
  Reading reading;
  if (asks_client) reading = ask_client(request, is_there, gate);
  if (!reading.text.empty() || stop_asked() || !is_of_the_site) return reading;
  const Answer& came = reading.answer;
  PageRequest page = gate.show ? gate.show(page_bytes_to_text(came.body, came.type)) : PageRequest{};
  const bool lies_elsewhere = !page.address.empty() && page.address != address;  // an interface may be gone
  const bool shows_limit = reading.refusal == Refusal::may_be_check && !run_.sites->was_let_by(address, true);
  if (asks_client && !shows_limit && !browser_may_help(came) && !(came.gone() && lies_elsewhere))
    return reading;

  BrowserPage shown = open_page(request, std::move(page), is_there, gate);
  // Who closes the window may have passed all the same. Without an address there was no window.
  if (shown.end == BrowserPage::End::closed && !shown.address.empty())
    return ask_client(request, is_there, gate);
  Reading seen = reading_of(std::move(shown));
  if (!seen.text.empty()) run_.sites->note_browser(address);
  const bool tells_more = !seen.text.empty() || seen.refusal != Refusal::none || seen.answer.gone();
  return tells_more || !asks_client ? seen : reading;
}

Reading Visit::ask_client(const Request& request, const AnswerTest& is_wanted, const Gate& gate) {
  Reading reading;
  auto latest = latest_try();
  const int most = request.is_page ? tries_for_page : most_tries;
  for (int tries = 0, shown = 0; tries < most && Clock::now() < latest && !stop_asked();) {
    reading.answer = send(request);
    Answer& answer = reading.answer;
    Text page = page_bytes_to_text(answer.body, answer.type);
    const bool is_login = is_login_address(answer.url);
    const Refusal by_address = refusal_of({.url = answer.url}, {});
    if (answer.ok() && !is_login && by_address == Refusal::none && is_wanted(page)) {
      reading.text = std::move(page);
      reading.refusal = Refusal::none;
      break;
    }
    reading.refusal = refusal_of(answer, page);
    if (request.is_page && answer.limited())
      answer.status = forbidden;  // Some checks come with the status of a limit.
    // Where only words say that a page is gone, the browser may still get it.
    if (by_address != Refusal::none || reading.refusal != Refusal::gone) set_status(answer, reading.refusal);
    if (answer.limited() || answer.end == Answer::End::untrusted || (!answer.ok() && !answer.try_later()))
      break;
    const bool stands = answer.ok() && (is_login || (gate.stands && gate.stands(page)));
    if (request.is_page && (stands || answer.refused() || may_want_user(page))) break;
    if (gate.show && stands) {
      if (gate_closed_) break;  // who closes the window may have passed all the same
      PageRequest shown_page = gate.show(page);
      shown_page.address =
          complete_address(answer.url, shown_page.address.empty() ? answer.url : shown_page.address);
      gate_closed_ = shown++ == most_windows || browser(shown_page).end != BrowserPage::End::ready;
      latest = latest_try();
    } else if (++tries < most) {
      wait(between_tries);
    }
  }
  return reading;
}

// The browser opens the page that the client didn't get, unseen or in a window with the site's name.
BrowserPage Visit::open_page(const Request& request, PageRequest page, const AnswerTest& is_wanted,
                             const Gate& gate) {
  page.address = complete_address(page_address, page.address.empty() ? Text(request.url) : page.address);
  PageProfile& profile = page.profile;
  if (!profile.ready) {
    profile.ready = is_wanted;
    profile.needs_user = [stands = gate.stands](View text) {
      return may_want_user(text) || (stands && stands(text));
    };
    profile.is_for_people = true;
    profile.tells_why = [](const Answer& answer, View text) {
      const Refusal refusal = refusal_of(answer, text);
      return refusal != Refusal::none && refusal != Refusal::may_be_check;
    };
    profile.reloads = 1;
    const bool is_built_by_scripts = profile.scrolls || profile.has_all || !profile.script_value.empty();
    if (!is_built_by_scripts) profile.decode = page_bytes_to_text;
    if (profile.hint.empty()) profile.hint = "请按提示登录或完成验证，网页显示后本窗口会自动关闭";
  }
  if (gate_closed_) profile.hint.clear();
  profile.for_phones |= std::ranges::find(request.headers, phone_agent) != request.headers.end();

  return browser(std::move(page));
}

// The relay puts the page where only who knows the id can find it.
Text Visit::request_page_via_relay(View url) {
  constexpr int port = 9683, tries = 5;
  const Text relay = service(settings_.services, "relay.host");
  if (relay.empty()) return {};
  const Text id = unguessable_id();
  if (!send_text(relay, port, id + "|||" + complete_address(page_address, url), run_.stop)) return {};
  Answer answer;
  for (int i = 0; i < tries && answer.body.empty() && !stop_asked(); ++i) {
    wait(std::chrono::seconds(3));
    answer = send({.url = "http://" + relay + "/quorbelsin/" + id + ".txt"});
    if (!answer.ok()) answer.body.clear();
  }
  return page_bytes_to_text(answer.body, answer.type);
}

BrowserPage Visit::browser(PageRequest request) {
  KnownSites& sites = *run_.sites;
  const auto turn = sites.wait_for_browser();
  if (sites.rests(request.address))
    return {.end = BrowserPage::End::unreachable, .address = request.address, .status = too_many_questions};
  Text unknown;  // the page that the user sees for a while
  request.profile.was_let_by = [&](const Answer& answer, View page) {
    unknown = page;
    return sites.was_let_by(request.address, refusal_of(answer, page) == Refusal::may_be_check);
  };
  request.profile.wants_scan = wants_scan;
  request.profile.asks_for_rest = [](const Answer& answer, View page) {
    return is_limit(refusal_of(answer, page));
  };
  BrowserPage page = run_.pages.get(request, run_.stop);
  if (page.end == BrowserPage::End::ready) return page;
  if (page.end == BrowserPage::End::closed) gate_closed_ = true;
  if (page.source.empty()) page.source = std::move(unknown);
  const Reading seen = reading_of(page);
  const bool limited = seen.answer.limited(), may_be_check = seen.refusal == Refusal::may_be_check;
  if (limited) page.status = too_many_questions;
  if (limited && (!may_be_check || sites.was_let_by(request.address, true)))
    sites.note_rest(request.address);
  else if (limited || page.end == BrowserPage::End::let_by)
    sites.note_let_by(request.address, limited);
  return page;
}

Answer Visit::fetch_file(const Request& request, const Path* into) {
  return ::fetch_file(http_, run_.stop, named_by_page(request), into);
}

Address Visit::host(View role, View known) const {
  const Text named = setting(role, known);
  return Address::own(named.empty() ? host_of(link) : named);
}

Text Visit::setting(View role, View known) const {
  return service(settings_.services, key_.empty() ? Text(role) : key_ + "." + Text(role), known);
}

Text Visit::cookie(View domain, View name) const {
  for (const Cookie& cookie : run_.http.cookies().all())
    if (cookie.name == name && cookie.domain.ends_with(domain)) return cookie.value;
  return {};
}

bool Visit::going() {
  if (given_up_ || outcome.disk_full) return false;
  outcome.try_again |= stop_asked();  // something stays undone
  return !stop_asked();
}

void Visit::give_up() {
  given_up_ = true;
}

void Visit::wait(std::chrono::milliseconds time) const {
  run_.host.pause(time, run_.stop);
}

void Visit::take_settings() {
  settings_ = run_.host.settings();
}

void Visit::begin_step(View text) {
  take_settings();
  status(text);
}

void Visit::status(View text) {
  run_.host.status(Text(text));
}

void Visit::counter(View text) {
  run_.host.counter(Text(text));
}

void Visit::progress(int position) {
  run_.host.progress(position);
}

void Visit::missed(const Answer& answer, Lacking lacking, const Text& what) {
  if (lacking == Lacking::is_fine) return;
  const bool refused = answer.ok() || answer.refused();
  outcome.disk_full |= answer.end == Answer::End::disk_full;
  outcome.try_again |= refused && !answer.media ? lacking == Lacking::holds : answer.try_later();
  if (answer.end != Answer::End::stopped) count_missing(what);
}

void Visit::count_missing(const Text& what) {
  ++outcome.failed;
  if (!what.empty()) outcome.missing.push_back(what);
}

void Visit::count_new_file() {
  counter("新下载：" + std::to_string(++outcome.new_files) + "个文件");
}

namespace {

// Pictures always come through the memory: that bounds their size and time, and half of one is found out.
Answer fetch_once(Http& http, const std::stop_token& stop, const Request& request, const Path* into) {
  const bool direct = into && !names_picture(to_text(into->filename()));
  Answer answer = http.send(request, stop, direct ? into : nullptr);
  if (direct && answer.ok() && !answer.sure_end && film_broken_off(*into)) {
    answer.end = Answer::End::broken;
    remove_file(*into);
  }
  if (direct || !answer.ok()) return answer;
  if (!answer.sure_end && broken_off(answer.body)) answer.end = Answer::End::broken;
  if (!into || !answer.ok()) return answer;
  NewFile file(*into);
  if (!file.write(answer.body) || !file.finish())
    answer.end = file.disk_full() ? Answer::End::disk_full : Answer::End::unwritable;
  return answer;
}

}  // namespace

Answer fetch_file(Http& http, std::stop_token stop, const Request& request, const Path* into) {
  const auto latest = latest_try();
  const auto fetch = [&] { return fetch_once(http, stop, request, into); };
  Answer answer = fetch();
  switch (answer.end) {
    case Answer::End::stopped:
    case Answer::End::refused:
    case Answer::End::untrusted:
    case Answer::End::nowhere:
    case Answer::End::disk_full:
      return answer;
    case Answer::End::no_media:
      return names_picture(request.url) ? fetch() : answer;
    default:
      return answer.ok() || answer.limited() || Clock::now() > latest ? answer : fetch();
  }
}
