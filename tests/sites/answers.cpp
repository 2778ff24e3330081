// What each shop makes of answers that hold nothing, or are none.
#include <algorithm>

#include "tests/support/refusing_shop.h"
#include "tests/support/whole_item.h"

namespace {

// What came of one run. To have gone well it must have finished without a single failed file, so a
// run that tells of its failure doesn't count.
struct Played {
  Outcome outcome;
  std::set<std::string> files;  // without the shop's decorations
  bool well() const { return outcome.finished() && outcome.failed == 0; }
};

// Runs the job for a link in a new world, so that two runs share nothing but the http that they
// are given. That makes the files of one comparable with those of another.
Played play(const Text& link, const std::shared_ptr<Http>& http) {
  ItemWorld world;
  world.http = http;
  // Ends the comments after three pages, which keeps the many runs short.
  world.wishes.store.comments.评论结束页 = 3;
  const Job job = job_for(link, false);
  Played played{world.run(job.worker, job.link), {}};
  const std::string decorations = "/其他图片/";
  for (const std::string& file : world.files())
    if (file.find(decorations) == std::string::npos)
      played.files.insert(std::regex_replace(file, std::regex("\\d{5,}"), "N"));  // times
  return played;
}

// One shop's folder, served while the test runs. The link is the first line of its expected.txt.
// The shop exists before a test makes its http, which therefore connects to it.
struct Answers : testing::TestWithParam<std::string> {
  const TestShop shop{GetParam()};
  const Text link = lines(read_file(shops() / GetParam() / "expected.txt").value())[0];
};

// What a shop shows around its items, and a page that many items don't have.
const std::set<Text> nice_to_have{"shop.alicdn.com/modules", "detail.m.tmall.com/item.htm"};

TEST_P(Answers, ThatAreRefusedAreNeverToldAsWhole) {
  const auto http = std::make_shared<RefusingShop>();
  // The first run refuses nothing. It yields the files to expect and counts how often each page is
  // asked for.
  const Played whole = play(link, http);
  // A copy, since the later runs go through the same http and must not change what is being looped
  // over.
  const std::map<Text, int> pages = http->pages;
  for (const auto& [page, times] : pages)
    for (const auto& [name, refusal] : refusals)
      for (int answers = 0; answers < std::min(times, 2); ++answers) {
        // Lets this many answers through before refusing. A page asked for once is refused at
        // once; one asked for three times is refused at once and, in another run, after its first
        // answer.
        http->refused = page, http->refusal = refusal, http->answers_left = answers;
        const Played played = play(link, http);
        // A run that admits a failure is fine. What must not happen is that it claims success with
        // files missing.
        if (!played.well() || nice_to_have.contains(piece(page, "://", ""))) continue;
        EXPECT_TRUE(std::ranges::includes(played.files, whole.files))
            << name << " after " << answers << " answers: " << page;
      }
}

// In place of each page and answer, with all by which the shop's own are known at first sight.
struct CheckingShop : Http {
  Answer send(const Request& request, std::stop_token stop, const std::filesystem::path* into) override {
    Answer answer = http->send(request, stop, into);
    // Pictures and downloads pass unchanged; pages and data alone are replaced.
    if (request.media || into) return answer;
    // Keeps the real page's title, so that the check can't be told by it.
    const Text title =
        text_between_markers(page_bytes_to_text(answer.body, answer.type), "<title>", "</title>");
    const Text place = "//" + host_of(request.url) + "/check/";
    // Names a picture where an item would have its own, so that a careless reader finds something
    // to save.
    const Text data = "{\"title\":\"" + shop + "\",\"url\":\"https:" + place + "puzzle.jpg\",\"images\":[\"" +
                      place + "puzzle.jpg\"]}";
    answer.body = as_data
                      ? "{\"code\":403,\"success\":false,\"data\":" + data + "}"
                      : "<!DOCTYPE html><html><head><meta charset=\"utf-8\"><title>" + title +
                            "</title></head><body><div id=\"app\"><img src=\"" + place + "logo.png\" alt=\"" +
                            shop + "\"><ul><li><img src=\"" + place + "puzzle.jpg\"></li></ul>" + shop +
                            "：请点击下面的按钮</div><script>var check = " + data + "</script></body></html>";
    return answer;
  }
  CookieJar& cookies() override { return http->cookies(); }
  Text shop{};
  bool as_data = false;
  // Made with the object, so the test shop has to be there already.
  const std::unique_ptr<Http> http = make_http();
};

TEST_P(Answers, ThatCheckTheVisitorAreNoItem) {
  const auto http = std::make_shared<CheckingShop>();
  const Job job = job_for(link, false);
  http->shop = job.route.platform;
  // The check comes as a page and as data, and neither may be taken for an item.
  for (const bool as_data : {false, true}) {
    http->as_data = as_data;
    ItemWorld world;
    world.http = http;
    EXPECT_FALSE(world.run(job.worker, job.link).page_found);
    // That message would mean that the check was read as an item without pictures.
    EXPECT_FALSE(contains(world.status_lines.back(), "没有找到商品图片"))
        << "The check passed for the item's page.";
  }
}

// Behind a value's string or list, which begins here.
std::size_t end_of_value(View text, std::size_t begin) {
  // Counts open brackets and skips strings, so a bracket inside quotes doesn't matter: in
  // ["a]",[1]],x the value ends behind the tenth character. A string alone ends at its closing
  // quote, with the depth still 0.
  int depth = 0;
  for (std::size_t at = begin; at < text.size(); ++at) {
    if (text[at] == '"' || text[at] == '\'')
      for (const char quote = text[at++]; at < text.size() && text[at] != quote; ++at) at += text[at] == '\\';
    // The string before may have run to the end of the text without a closing quote, hence the
    // check of the position.
    depth += at < text.size() && text[at] == '[';
    depth -= at < text.size() && text[at] == ']';
    if (depth == 0) return std::min(at + 1, text.size());
  }
  return text.size();
}

// The same answer for an item that has nothing of the kind: all names stay, and hold nothing.
Text emptied(View answer) {
  Text text;
  // True where a value may begin. Names come after a brace or comma and are copied:
  // {"a":"b","c":[1,2]} becomes {"a":"","c":[]}. Numbers and braces stay as they are.
  bool value = true;
  for (std::size_t at = 0; at < answer.size();) {
    const char c = answer[at];
    if (value && (c == '"' || c == '\'' || c == '[')) {
      text += c;
      text += c == '[' ? ']' : c;
      at = end_of_value(answer, at);
    } else {
      text += c;
      ++at;
    }
    // A blank keeps the state, so that a value is still found after a colon and blanks.
    value = c == ':' || c == '=' || c == '(' || (value && c == ' ');
  }
  return text;
}

struct EmptyingShop : RefusingShop {
  Text emptied_page{};
  Answer send(const Request& request, std::stop_token stop, const std::filesystem::path* into) override {
    Answer answer = RefusingShop::send(request, stop, into);
    // Whole HTML documents are left as they are; what is emptied are the data and scripts that are
    // loaded besides.
    const bool document = begins_with(answer.body, "<!doctype") || begins_with(answer.body, "<html");
    // The query is cut off, so a page is emptied whatever it is asked with.
    if (!request.media && !document && before(request.url, "?") == emptied_page)
      answer.body = emptied(answer.body);
    return answer;
  }
};

TEST_P(Answers, ThatHoldNothingLetTheLinkGo) {
  const auto http = std::make_shared<EmptyingShop>();
  // Run for the list of pages that it leaves in http, not for its outcome.
  play(link, http);
  const std::map<Text, int> pages = http->pages;
  for (const auto& [page, times] : pages) {
    http->emptied_page = page;
    const Played played = play(link, http);
    // Either the item is complete without what was emptied, or no item was found. An item with
    // failures would be wrong, as nothing was refused.
    EXPECT_TRUE(played.well() || !played.outcome.page_found) << page;
  }
}

// Each in the words that the shop has for it.
TEST(HonestAnswers, ThatThereIsNothingLetTheLinkGo) {
  const struct {
    const char* shop;
    Text address, answer;
  } cases[] = {
      {"suning",
       "review.suning.com/ajax/cluster_review_lists/"
       "general-c7-000000000000115558-0000000000-total-2-show-10-----reviewList.htm",
       R"(reviewList({"returnCode":"1","returnMsg":"无评价数据"}))"},
      {"weidian", "thor.weidian.com/detail/getDetailDesc/1.0",
       R"({"status":{"code":0,"message":"OK"},"result":{"item_detail":{}}})"},
      {"vmall", "m.vmall.com/product/prdDetailInfo.json", R"({"code":0,"success":true})"},
      {"dhgate", "www.dhgate.com/product/specificationInfo.do", "[Free shipping] <b>Summer dress</b>"},
  };
  for (const auto& [name, address, answer] : cases) {
    TestShop shop(name);
    // Takes the place of what the shop's folder has for this address.
    shop.page(address, answer);
    const Text link = lines(read_file(shops() / name / "expected.txt").value())[0];
    EXPECT_TRUE(play(link, make_http()).well()) << name;
    // Without this the test would also pass if the program no longer asked for the address.
    EXPECT_GT(shop.requests_for(address), 0) << name;
  }
}

// Runs the tests above once for each shop folder that has an expected.txt, and names them after
// it, so a new folder is tested without a change here.
INSTANTIATE_TEST_SUITE_P(Of, Answers, testing::ValuesIn(shops_with("expected.txt")),
                         [](const auto& site) { return "_" + site.param; });

}  // namespace
