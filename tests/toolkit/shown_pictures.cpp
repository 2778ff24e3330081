/*
 * Checks the reading and rewriting of HTML: which pictures a page shows and where their addresses
 * stand, what has to be added to close whatever a piece of HTML leaves open, and how late
 * addresses replace the ones that held their place. A helper rebuilds the page from the positions
 * found, so one comparison covers address, position and quoting. Two very large inputs guard
 * against work that grows with the square of the size.
 */
#include <gtest/gtest.h>

#include "toolkit/html.h"

namespace {

// Every picture in brackets, where an address of our own would stand.
std::string shown(View html) {
  std::string text;
  std::size_t done = 0;
  // The two patterns name pictures to be passed over. "/1.gif" rules out "/i/1.gif" but not
  // "/i/11.gif", as the slash belongs to it.
  for (const ShownPicture& picture : shown_pictures(html, {"logo_", "/1.gif"})) {
    // Copies what lies between two pictures unchanged. This needs the pictures in the order of the
    // page and without overlap, or the length would wrap around.
    text += html.substr(done, picture.begin - done);
    // Front and back bring what the page lacks around an address, such as the quotes of src=a.jpg
    // or a closing quote where the text broke off.
    text += picture.front + "[" + picture.address + "]" + picture.back;
    done = picture.end;
  }
  return text += html.substr(done);
}

TEST(ShownPictures, AreThoseThatABrowserWouldShow) {
  // An address in a waiting attribute wins over src when src holds a placeholder, but not when it
  // is itself a blank picture or a smaller one. A picture inside noscript counts only if it wasn't
  // shown already. Scripts, links, frames and plain text yield nothing, even if they contain an
  // address with a picture's ending.
  const std::pair<View, std::string> cases[] = {
      {R"(<img alt="x" src="a.jpg" width=3>)", R"(<img alt="x" src="[a.jpg]" width=3>)"},
      {"<img src=//i.com/a width=3>", R"(<img src="[//i.com/a]" width=3>)"},
      {R"(<IMG SRC='/img/grey.gif' data-original='//i.com/a.jpg?x'>)", R"(<IMG src="[//i.com/a.jpg?x]">)"},
      {R"(<img data-original="//i.com/blank.gif" src="//i.com/a.jpg">)", R"(<img src="[//i.com/a.jpg]">)"},
      {R"(<img data-src="//i.com/small.jpg" src="//i.com/a.jpg">)", R"(<img src="[//i.com/a.jpg]">)"},
      {R"(<img src="//i.com/wait.jpg" lazyload="//i.com/a.jpg">)", R"(<img src="[//i.com/a.jpg]">)"},
      {R"(<img data-cropped="//i.com/b.jpg" data-src="//i.com/a.jpg">)", R"(<img src="[//i.com/a.jpg]">)"},
      {R"(<img src="data:image/gif;base64,AA//BB" _src="/a.png" srcset="b.jpg 2x"/>)",
       R"(<img src="[/a.png]"/>)"},
      // Whatever stands in many places isn't the picture of each.
      {R"(<img src="//i.com/t.png" data-lazy="//i.com/a"><img src="//i.com/t.png" data-lazy="//i.com/b">)",
       R"(<img src="[//i.com/a]"><img src="[//i.com/b]">)"},
      {R"(<img data-name="1.jpg" data-to="//i.com/item/7" data-url="//i.com/a.jpg" src="blank.gif">)",
       R"(<img src="[//i.com/a.jpg]">)"},
      {R"(<img src="about:blank" data-big="//i.com/a.jpg"><img src="//i.com/b" data-name="b.jpg">)",
       R"(<img src="[//i.com/a.jpg]"><img src="[//i.com/b]">)"},
      {R"(<img src="a.jpg"> <noscript> <img src="a.jpg"></noscript><noscript><img src="b.jpg"></noscript>)",
       R"(<img src="[a.jpg]"> <noscript> <img src="a.jpg"></noscript><noscript><img src="[b.jpg]"></noscript>)"},
      {R"(<source srcset="//i.com/a.webp 1x, //i.com/b.webp 2x"><img src="a.jpg">)",
       R"(<source srcset="//i.com/a.webp 1x, //i.com/b.webp 2x"><img src="[a.jpg]">)"},
      {R"(<img src="/i/1.gif" data="/a.gif"><img src="/i/11.gif">)",
       R"(<img src="[/a.gif]"><img src="[/i/11.gif]">)"},
      {R"(<img src="logo_1.png" alt="//i.com/a.jpg">)", R"(<img src="logo_1.png" alt="//i.com/a.jpg">)"},
      {R"(<p style="background:url(//i.com/a.jpg);height:9px">)",
       R"(<p style="background:url([//i.com/a.jpg]);height:9px">)"},
      {R"(<p style="background:url(&quot;/a.jpg&quot;) no-repeat">)",
       R"(<p style="background:url(&quot;[/a.jpg]&quot;) no-repeat">)"},
      {R"-(<p style="background:url('//i.com/1 (2).jpg')">)-",
       R"-(<p style="background:url('[//i.com/1 (2).jpg]')">)-"},
      {R"(<p data-all="[&quot;//i.com/a.jpg&quot;,&quot;https://i.com/b.jpg&quot;]">)",
       R"(<p data-all="[&quot;[//i.com/a.jpg]&quot;,&quot;[https://i.com/b.jpg]&quot;]">)"},
      {R"(<style>a{background:url( 'http://i.com/a.webp' )}</style>)",
       R"(<style>a{background:url( '[http://i.com/a.webp]' )}</style>)"},
      {R"(<td background="http://i.com/a.jpg"><script src="//i.com/a.js"></script><A HREF="//i.com/b.jpg">)",
       R"(<td background="[http://i.com/a.jpg]"><script src="//i.com/a.js"></script><A HREF="//i.com/b.jpg">)"},
      {R"(<iframe src="//i.com/p.htm?x=a.jpg"></iframe> // no address.jpg)",
       R"(<iframe src="//i.com/p.htm?x=a.jpg"></iframe> // no address.jpg)"},
      {"<img src=\"a.jpg", "<img src=\"[a.jpg]\""},
      {"<img", "<img"},
  };
  for (const auto& [html, found] : cases) EXPECT_EQ(shown(html), found);
}

TEST(Html, IsClosedWhereItIsOpen) {
  // Ends whatever may be open: the quotes close a value of either kind, > closes the tag and --> a
  // comment. Where nothing is open, the whole is a comment that nobody sees.
  const Text tag = "<!--'\">-->";
  // HTML that is complete needs nothing. After script, style or xmp their end tags are added too,
  // even when the page has closed them, as with script in the case that goes on with xmp.
  const std::pair<View, Text> cases[] = {
      {R"(5" < 6")", tag},  // nobody writes it so
      {R"(<p>it's 5" wide<br/><img alt='a>"b' src="a.jpg"></P><!-- x -->)", ""},
      {"<p><img src='//e.com/s?", tag},
      {"<b", tag},
      {R"(<b title="'"><img src='//e.com/s?>)", tag},
      {R"(<a href=x?a="><img src='//e.com/s?b="c>)", tag},
      {R"(<a title="<!--"><img src='//e.com/s?-->">)", tag},
      {"<!-- --!><img src='//e.com/s? -->", tag},
      {"<!--><img src='//e.com/s?-->", tag},
      {"<SCRIPT>a</script><xmp>", tag + "</script></xmp>"},
      {R"(<style><a x="</style><img src='//e.com/s?"></style>)", tag + "</style>"},
  };
  for (const auto& [html, ends] : cases) EXPECT_EQ(open_ends(html), ends) << html;
}

// Work that grows with the square of a page's size would take minutes for these.
TEST(Html, TakesNoLongerWhenItIsMadeToHoldUpTheProgram) {
  // One tag with a very long address and 20,000 attributes after it. Starting again from the front
  // for each attribute would read the address 20,000 times.
  Text tag = "<img data-src=\"//i.com/" + Text(200'000, 'a') + ".jpg\"";
  for (int i = 0; i < 20'000; ++i) tag += " b=1";
  EXPECT_EQ(shown_pictures(tag + ">").size(), 1u);

  Text opened, closed;
  for (int i = 0; i < 200'000; ++i) opened += "<div>", closed += "</div>";
  // The first div closes with the very last end tag, so all 200,000 levels have to be matched.
  // What remains is everything but the outer pair, 5 characters in front and 6 behind.
  EXPECT_EQ(inside_div(opened + closed, "<div>").size(), opened.size() - 5 + closed.size() - 6);
}

TEST(LateAddresses, TakeThePlaceOfWhatWaitedForThem) {
  // The late address becomes src, and the old src and srcset go, since a browser might prefer
  // them. A blank or empty late address changes nothing. A video keeps its poster, and other
  // elements, names that merely begin with img, and plain text are left alone.
  const std::pair<View, View> cases[] = {
      {R"(<img src="small.jpg" _src="a.jpg" alt="">)", R"(<img src="a.jpg" alt="">)"},
      {R"(<IMG _src='a.jpg' width=3 src=small.jpg srcset="b.jpg 2x">)", R"(<IMG src="a.jpg" width=3>)"},
      {R"(<img src="a.jpg" _src="blank.gif"><img src="b.jpg" _src="">)",
       R"(<img src="a.jpg" _src="blank.gif"><img src="b.jpg" _src="">)"},
      {R"(<video poster="//i.com/a.jpg" _src="//i.com/a.mp4"></video>)",
       R"(<video poster="//i.com/a.jpg" src="//i.com/a.mp4"></video>)"},
      {R"(<iframe src="about:blank" _src="//i.com/play?id=1"></iframe>)",
       R"(<iframe src="//i.com/play?id=1"></iframe>)"},
      {R"(<imgs _src="a.jpg"><p _src="a.jpg"> _src="a.jpg")",
       R"(<imgs _src="a.jpg"><p _src="a.jpg"> _src="a.jpg")"},
  };
  for (const auto& [html, found] : cases) EXPECT_EQ(with_late_addresses(html, "_src"), found);
}

}  // namespace
