#include "visit/shared_links.h"

#include <algorithm>
#include <set>
#include <utility>

#include "toolkit/encoding.h"
#include "toolkit/item_links.h"
#include "toolkit/json.h"
#include "visit/alibaba.h"

namespace {

// The links that the shops' apps share have these hosts, some with another name in front, and "s.shopee" and
// "s.lazada" with the ending of each country.
constexpr View hosts[] = {"m.tb.cn",
                          "e.tb.cn",
                          "s.tb.cn",
                          "s.click.taobao.com",
                          "qr.1688.com",
                          "3.cn",
                          "u.jd.com",
                          "xhslink.com",
                          "p.pinduoduo.com",
                          "v.douyin.com",
                          "mobile.yangkeduo.com",
                          "k.weidian.com",
                          "k.koudai.com",
                          "k.youshop10.com",
                          "j.youzan.com",
                          "mobile.pinduoduo.com",
                          "a.co",
                          "amzn.to",
                          "amzn.eu",
                          "amzn.asia",
                          "amzn.in",
                          "link.amazon",
                          "a.aliexpress.com",
                          "ebay.us",
                          "shp.ee",
                          "shope.ee",
                          "s.shopee",
                          "s.lazada",
                          "etsy.me",
                          "s.click.aliexpress.com",
                          "t.vip.com",
                          "sugs.suning.com"};

// The adverts of 1688 and Taobao, and what Alibaba's app shares. Their servers may lead only browsers on.
bool is_for_browsers(View address) {
  const Text host = host_of(address);
  return host == "dj.1688.com" || host.ends_with(".simba.taobao.com") ||
         (host.ends_with(".alibaba.com") && contains(before(address, "?"), ".com/x/"));
}

bool is_of_app(View address) {
  const Text host = "." + host_of(address) + ".";
  return is_for_browsers(address) ||
         std::ranges::any_of(hosts, [&](View known) { return contains(host, "." + Text(known) + "."); });
}

// Pinduoduo's own pages lie on the host of its short links.
bool is_short(View address) {
  const bool may_be_page = begins_with(host_of(address), "mobile.");
  return is_of_app(address) &&
         (!may_be_page || (contains(address, ".com/goods") && !value_in(address, "ps").empty()));
}

// What links lead to when it is no item.
constexpr std::pair<View, View> other_pages[] = {
    {"goofish.com", "二手商品"}, {"/video/", "视频"},  {"/note/", "图文笔记"},
    {"/user/", "用户主页"},      {"shop", "店铺"},     {"store", "店铺"},
    {"userid=", "店铺"},         {"mall_id=", "店铺"}, {"memberId=", "店铺"}};

View other_page(View address) {
  for (const auto& [mark, page] : other_pages)
    if (contains(address, mark, Case::any)) return page;
  return {};
}

Text no_item(View address) {
  const View page = other_page(address);
  return "这个链接打开的是" + Text(page.empty() ? "活动或其他页面" : page) + "，不是商品，链接已保留！";
}

// Some addresses only lead to another one, which their query holds.
Text address_inside(View address) {
  for (const View name : {"url", "tu", "redirectUrl", "returnurl", "origin_link", "from"})
    if (const Text inner = url_decode(value_in(address, name)); begins_with(inner, "http")) return inner;
  return {};
}

Text up_to_quote(View text) {
  return Text(text.substr(0, text.find_first_of("\"'<> \t\r\n")));
}

// The address that a page opens by itself: in the app, by a script, or by `<meta http-equiv="refresh">`.
Text address_in(View page) {
  const std::size_t app = find(page, "wireless1688://");
  if (app != View::npos) return decode_entities(decode_entities(up_to_quote(page.substr(app))));
  for (const View mark : {"var url", "var hrl", "location.href", "location.replace", ";url", "; url"})
    for (std::size_t at = 0; (at = find(page, mark, at, Case::any)) != View::npos;) {
      at += mark.size();
      const View value = page.substr(std::min(page.find_first_not_of(" =(\"'", at), page.size()));
      if (Text address = json_unescape(up_to_quote(value)); contains(address, "/")) return address;
    }
  return {};
}

Text next_address(const Answer& answer, const Text& address) {
  const bool may_go_on = answer.leads_to.empty() && answer.ok() && is_short(address);
  const Text next = may_go_on ? address_in(page_bytes_to_text(answer.body, answer.type)) : answer.leads_to;
  const Text whole = complete_address(address, next);
  return whole.empty() ? next : whole;  // an address of the app can't be completed
}

constexpr View behind_wall = "这个网站要求登录或验证，分享链接暂时打不开，请稍后再试，链接已保留！",
               run_out = "这个分享链接已失效，链接已保留！";

// What the user should know of an answer that leads no further. The address of a shop tells what it is even
// when its page wants a login.
Text why_it_ends(const Answer& answer, const Text& address) {
  const bool is_shown = answer.ok() && !asks_for_login(answer);
  if (!is_short(address) && (is_shown || !other_page(address).empty())) return no_item(address);
  if (answer.gone() || is_shown) return Text(run_out);
  if (answer.limited()) return Text(held_by_limit);
  const bool refused = answer.status > 0 && answer.status < 500;
  return refused ? Text(behind_wall) : "分享链接打不开，请稍后再试，链接已保留！";
}

// The user's login goes with the link that he pasted, and from one short link to the next. Whoever shares a
// link must not act with it elsewhere.
Answer ask(const VisitRun& run, const Text& address, const Text& page) {
  static const std::vector<Text> nowhere;
  Request request{.url = address, .headers = {Text(phone_agent)}, .page = page, .follows = false};
  request.url.is_own = page.empty() || (is_short(page) && is_short(address));
  request.login_hosts = &nowhere;
  if (!page.empty()) request.headers.push_back("Referer: " + page);
  const Answer answer = run.http.send(request, run.stop);
  const bool is_busy = answer.status == 0 || (answer.status >= 500 && !answer.limited());
  return is_busy ? run.http.send(request, run.stop) : answer;
}

// `page` leads to the address; "": the user does.
SharedLink follow(const VisitRun& run, Text address, Text page = {}) {
  for (std::set<Text> asked; !is_item_link(address);) {
    constexpr std::size_t most = 10;
    Text next = address_inside(address);
    if (next.empty()) {
      if (!begins_with(address, "http") || asked.size() == most) return {address, no_item(address)};
      if (is_login_address(address)) return {page, why_it_ends({.status = 403}, page)};
      if (!asked.insert(address).second) return {address, why_it_ends({.status = 403}, address)};
      const Answer answer = ask(run, address, page);
      if (answer.limited()) run.sites->note_limit(address, offers_something(answer.body));
      next = next_address(answer, address);
      if (next.empty()) return {address, why_it_ends(answer, address)};
    }
    page = std::exchange(address, next);
  }
  if (!begins_with(address, "http")) address.replace(0, address.find(':'), "https");
  return {plain_link(address)};
}

// Follows what is kept from the client: the user passes what may stand in front of it. The address behind it
// is enough, so nobody waits for the whole page.
SharedLink follow_in_browser(const VisitRun& run, const Text& link) {
  const PageProfile profile{
      .ready = [](View page) { return !offers_something(page); },  // Nothing there leads on.
      .needs_user = may_want_user,
      .hint = "请按提示登录或完成验证，商品打开后本窗口会自动关闭",
      .is_for_people = true,
      .tells_why = [](const Answer& answer, View) { return !is_for_browsers(answer.url); },
  };
  const BrowserPage page = Visit(run, "", link).browser({link, profile});
  const bool leads_on = begins_with(page.address, "http") && !is_for_browsers(page.address);
  if (leads_on) return follow(run, page.address, link);
  // Else a login or a check stands there.
  const bool is_plain = page.end == BrowserPage::End::ready || page.status >= 400;
  return {link, why_it_ends({.status = is_plain ? page.status : 403}, link)};
}

}  // namespace

bool is_shared_link(View link) {
  return is_of_app(link) && !is_item_link(link);
}

SharedLink follow_shared_link(const VisitRun& run, View link) {
  const Text address = replace(link, "//mobile.pinduoduo.com/", "//mobile.yangkeduo.com/");
  if (run.sites->rests(address)) return {address, Text(held_by_limit)};
  SharedLink found = follow(run, address);
  const bool is_refused =
      found.problem == behind_wall || found.problem == run_out || found.problem == held_by_limit;
  if (is_for_browsers(address) && is_refused) found = follow_in_browser(run, address);
  // Pinduoduo's is the item's own page, where the user can sign in.
  const bool is_page = contains(address, "yangkeduo.com/goods") && found.problem == behind_wall;
  return is_page ? SharedLink{address} : found;
}
