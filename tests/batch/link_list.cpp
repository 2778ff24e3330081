/*
 * Checks how pasted, copied or dropped text becomes a list of links, one to a line, and how such a
 * list is kept on disk. The text functions are compared in a flattened form, with a bar behind
 * each line, so that order and stray empty lines show at a glance; where line ends or blanks
 * matter, the raw text is compared instead. Tables pair an input with its wanted result and a
 * reason that is printed on failure. The tests on disk open the same path with several objects in
 * turn, each standing for a new start of the program.
 */
#include "app/batch/link_list.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "tests/support/temporary_folder.h"
#include "toolkit/text.h"

namespace {

// The bar goes behind each line rather than between two, so an empty list gives "" while a list of
// one empty line would give "|".
Text joined(const std::vector<Text>& all) {
  Text text;
  for (const Text& line : all) text += line + "|";
  return text;
}

}  // namespace

TEST(LinkList, Tidying) {
  struct {
    const char* why;
    View list, tidy;
    // Cases without a repeated link leave this out. Blank lines that vanish don't count, only
    // links that were there before.
    int repeated = 0;
  } const cases[] = {
      {"a part of a longer link is no repeat", "http://a.cn/?id=12\nhttp://a.cn/?id=1",
       "http://a.cn/?id=12|http://a.cn/?id=1|"},
      {"repeats, blanks and empty lines go", " http://a.cn/1 \r\n\r\n\thttp://a.cn/2\r\nhttp://a.cn/1",
       "http://a.cn/1|http://a.cn/2|", 1},
      {"two cells of a spreadsheet", "http://a.cn/1\thttps://a.cn/2　HTTP://a.cn/3\t9.5",
       "http://a.cn/1|https://a.cn/2|http://a.cn/3|9.5|"},
      {"phones' links with nothing between them, or only a sign",
       "https://h5.m.taobao.com/awp/core/detail.htm?id=5https://h5.m.taobao.com/awp/core/detail.htm?id=6\n"
       "https://v.douyin.com/Ab1/https://v.douyin.com/Ab2/\n"
       "http://a.cn/1,http://a.cn/2;http://a.cn/3 | http://a.cn/4|\nhttp://a.cn/5~",
       "https://h5.m.taobao.com/awp/core/detail.htm?id=5|https://h5.m.taobao.com/awp/core/detail.htm?id=6|"
       "https://v.douyin.com/Ab1/|https://v.douyin.com/Ab2/|"
       "http://a.cn/1|http://a.cn/2|http://a.cn/3|http://a.cn/4|http://a.cn/5|"},
      {"an address inside the query of another one",
       "http://a.cn/go?to=http://b.cn/1?id=2,http://a.cn/go?x=%7B%22url%22:%22https://b.cn/%22%7D",
       "http://a.cn/go?to=http://b.cn/1?id=2|http://a.cn/go?x=%7B%22url%22:%22https://b.cn/%22%7D|"},
      {"links without http, also among others",
       "item.jd.com/1.html,ebay.com/itm/2\nhttps://item.jd.com/3.html item.jd.com/4.htmlhttps://a.cn/5",
       "item.jd.com/1.html|ebay.com/itm/2|https://item.jd.com/3.html|item.jd.com/4.html|https://a.cn/5|"},
      {"words and signs behind an item's link",
       "https://item.jd.com/1.html红色\nhttps://item.jd.com/2.html "
       "99元\nhttps://item.jd.com/3.html%F0%9F%91%8D\n"
       "https://item.jd.com/4.html。https://a.cn/?id=5(https://a.cn/?id=6)\nhttps://item.jd.com/7.html red",
       "https://item.jd.com/1.html|https://item.jd.com/2.html|https://item.jd.com/3.html|"
       "https://item.jd.com/4.html|https://a.cn/?id=5(|https://a.cn/?id=6)|https://item.jd.com/7.html|"},
      {"names and paths keep their blanks", "-------->my dresses<--------\n/home/my data/a b.csv",
       "-------->my dresses<--------|/home/my data/a b.csv|"},
      {"a sub-folder comes back with a new link, not without",
       "-------->A<--------\nhttp://a.cn/1\n-------->B<--------\nhttp://a.cn/2\n-------->A<--------\nhttp://"
       "a.cn/3\n-------->B<--------\nhttp://a.cn/1",
       "-------->A<--------|http://a.cn/1|-------->B<--------|http://a.cn/2|-------->A<--------|http://a.cn/"
       "3|",
       1},
      {"http and https are two lines", "http://a.cn/1\nhttps://a.cn/1", "http://a.cn/1|https://a.cn/1|"},
      {"blanks alone", " \r\n　\r\n", ""},
  };
  // Each case is checked in three ways: the tidied lines, a second tidying, and the number of
  // repeats.
  for (const auto& c : cases) {
    const Text once = tidy_list(c.list);
    EXPECT_EQ(joined(lines(once)), c.tidy) << c.why;
    // Compares the raw texts, so a second pass may not even change a line end.
    EXPECT_EQ(tidy_list(once), once) << c.why;
    // Counts on the list as it was typed, since the tidied one has no repeats left. In the
    // sub-folder case the last link equals the first and takes the second heading B with it, yet
    // the count is 1: headings are not counted.
    EXPECT_EQ(repeated_links(c.list), c.repeated) << c.why;
  }
}

// Taking links out must not leave behind a heading that has just lost its last one, but a heading
// that was empty before is the user's own and stays.
TEST(LinkList, AFolderGoesWithItsLastLink) {
  // The function given to without_links picks the links that go, here those that contain "done".
  const auto left = [](View list) {
    return joined(lines(without_links(list, [](const Text& link) { return contains(link, "done"); })));
  };
  // The first A loses its only link and goes, as does D after losing both of its own. B keeps
  // a.cn/1. C had no links to lose and stays, and the second A is judged apart from the first.
  EXPECT_EQ(left("-------->A<--------\ndone1\n-------->B<--------\ndone2\na.cn/1\n-------->C<--------\n"
                 "-------->A<--------\na.cn/2\n-------->D<--------\ndone3\ndone4"),
            "-------->B<--------|a.cn/1|-------->C<--------|-------->A<--------|a.cn/2|");
  // Links in front of the first heading belong to no folder, so the loss of "done" can't take the
  // empty A at the end with it.
  EXPECT_EQ(left("done\na.cn/1\n-------->A<--------"), "a.cn/1|-------->A<--------|");
}

TEST(LinkList, AddressesInCopiedText) {
  // An address ends at a blank, at a full-width comma and at the bracket that closes around it.
  // The lone "http" at the end has nothing behind it and gives no link.
  EXPECT_EQ(joined(links_in("【淘宝】https://m.tb.cn/h.5abc?tk=x 「连衣裙」点击链接，http://a.cn/1，或 "
                            "(https://b.cn/2). http")),
            "https://m.tb.cn/h.5abc?tk=x|http://a.cn/1|https://b.cn/2|");
}

// Unlike tidying, this throws away the words around the links. Headings and file paths on lines of
// their own still count as lines of a list. The hard part is telling addresses without a scheme
// from prices and sizes: "3.5/5" has a dot and a slash as well, and so has "a.cn/1" in the last
// case, which gives nothing.
TEST(LinkList, CopiedTextGivesItsLinks) {
  struct {
    const char* why;
    View text, lines;
  } const cases[] = {
      {"a message that shares a product",
       "【淘宝】https://m.tb.cn/item.htm?id=520 CZ0001 「连衣裙 https」\n点击链接直接打开 或者 "
       "淘宝搜索直接打开",
       "https://m.tb.cn/item.htm?id=520|"},
      {"1688's own way to write a link", "【1688】夏季连衣裙 https\\://qr.1688.com/s/Ab1，点击查看",
       "https://qr.1688.com/s/Ab1|"},
      {"a table with titles in front and prices behind",
       "标题\t网址\t价格\n连衣裙 S/M\thttps://a.cn/1\t99.00/件\n裤子\thttp://a.cn/2\t3.5/5",
       "https://a.cn/1|http://a.cn/2|"},
      {"a list with sub-folders, packages and an address without its scheme",
       "-------->女装 春<--------\n/my data/a "
       "b.csv\r\nhttps://a.cn/连衣裙/1.jpg\nitem.taobao.com/item.htm?id=5\n",
       "-------->女装 春<--------|/my data/a b.csv|https://a.cn/连衣裙/1.jpg|item.taobao.com/item.htm?id=5|"},
      {"links without a blank between them",
       "https://a.cn/连衣裙/1;https://a.cn/2?go=https://b.cn/3http://a.cn/4~\n看https://a.cn/5https://a.cn/6",
       "https://a.cn/连衣裙/1|https://a.cn/2?go=https://b.cn/3|http://a.cn/4|https://a.cn/5|https://a.cn/6|"},
      {"letters of other languages", "Xem https://shopee.vn/Áo-thun-bé-i.1.2很不错👍 https://a.de/Größe/5👍",
       "https://shopee.vn/Áo-thun-bé-i.1.2|https://a.de/Größe/5|"},
      {"apostrophes inside of links, around them and behind them",
       "Men's https://shopee.ph/Men's-Jacket-i.1.2?a=b 'https://shopee.ph/Kids'-d'%C3%A9t%C3%A9-i.1.3','x'\n"
       "www.ebay.com/itm/925-Men's-'90s-Ring/28\n<a href='item.jd.com/1.html'target='_blank'>Amazon's</a>\n"
       "[u'item.jd.com/2.html', u'item.jd.com/3.html']\nhttps://item.jd.com/4.html's price",
       "https://shopee.ph/Men's-Jacket-i.1.2?a=b|https://shopee.ph/Kids'-d'%C3%A9t%C3%A9-i.1.3|"
       "www.ebay.com/itm/925-Men's-'90s-Ring/28|item.jd.com/1.html|item.jd.com/2.html|item.jd.com/3.html|"
       "https://item.jd.com/4.html|"},
      {"Chinese words inside of links and behind them",
       "【蝦皮】https://shopee.tw/【現貨】手機架-i.1.2?sp_atk=1 好看\nhttps://item.jd.com/1.html红色\n"
       "https://v.douyin.com/Ab1/复制此链接\n[裙](https://item.jd.com/2.html),[裤](https://item.jd.com/"
       "3.html)\n"
       "https://www.xiaohongshu.com/explore/6612aa?q=2024新款&xsec_token=AB",
       "https://shopee.tw/【現貨】手機架-i.1.2?sp_atk=1|https://item.jd.com/1.html|https://v.douyin.com/Ab1/|"
       "https://item.jd.com/2.html|https://item.jd.com/3.html|"
       "https://www.xiaohongshu.com/explore/6612aa?q=2024新款&xsec_token=AB|"},
      {"links without http in front of others",
       "shop9.taobao.com/search.htm?q=5,https://a.cn/1\nitem.jd.com/2.html 99元\n3.5/5 https://a.cn/3",
       "shop9.taobao.com/search.htm?q=5|https://a.cn/1|item.jd.com/2.html|https://a.cn/3|"},
      {"links without http between words",
       "耳环 3.5/5 www.ebay.com/itm/256012345678🔥 item.jd.com/4.html 99元",
       "www.ebay.com/itm/256012345678|item.jd.com/4.html|"},
      {"what was searched for",
       "看 https://tieba.baidu.com/f?kw=摄影&pn=50，很好 https://a.cn/?q=连衣裙 吧 https://a.cn/手机/",
       "https://tieba.baidu.com/f?kw=摄影&pn=50|https://a.cn/?q=连衣裙|https://a.cn/手机/|"},
      {"words alone", "连衣裙\n3.5/5 a.cn/1 https://", ""},
  };
  // lines_in returns one text, not a vector, and is split here for the comparison.
  for (const auto& c : cases) EXPECT_EQ(joined(lines(lines_in(c.text))), c.lines) << c.why;

  // Only the targets of anchors count: the picture's address and the "javascript:" link are left
  // out. Both anchors lead to the same item, which comes once, with "&amp;" turned back into "&".
  EXPECT_EQ(joined(links_in_page("<div><a class=\"pic\" href=\"https://item.jd.com/1.html?a=1&amp;b=2\"><img "
                                 "src=\"https://img.jd.com/1.jpg\"></a><a href=\"javascript:;\">收藏</a><a "
                                 "href=\"https://item.jd.com/1.html?a=1&amp;b=2\">连衣裙</a></div>")),
            "https://item.jd.com/1.html?a=1&b=2|");
}

TEST(LinkList, NewLinksGetLinesOfTheirOwn) {
  // The result is meant to be put behind the list as it stands. The list doesn't end its line, so
  // the result begins with a line end; without it the new link would be glued to the old one. The
  // link that is given twice comes once.
  EXPECT_EQ(missing_links("http://a.cn/1", {"http://a.cn/1", "http://a.cn/2", "http://a.cn/2"}),
            "\r\nhttp://a.cn/2\r\n");
  EXPECT_EQ(missing_links("http://a.cn/12\n", {"http://a.cn/1"}), "http://a.cn/1\r\n");
  // With nothing new there is not even a line end to add.
  EXPECT_EQ(missing_links("http://a.cn/1", {"http://a.cn/1"}), "");
}

TEST(LinkList, NewLinksWithoutAFolderStayOutOfThoseThatAreThere) {
  const Text summer = "-------->夏季女装<--------", winter = "-------->冬季<--------";
  // Put at the end, a.cn/3 would fall into the summer folder, so it goes in front of the first
  // heading. a.cn/2 is there already, and the winter heading comes last with its new link. The
  // line ends of the old part are made alike on the way.
  EXPECT_EQ(list_with("a.cn/1\n" + summer + "\na.cn/2", "a.cn/3\r\na.cn/2\r\n" + winter + "\r\na.cn/4"),
            "a.cn/1\r\na.cn/3\r\n" + summer + "\r\na.cn/2\r\n" + winter + "\r\na.cn/4\r\n");
}

TEST(LinkList, NewFoldersBringNewLinks) {
  const Text autumn = "-------->秋季<--------\r\n", winter = "-------->冬季<--------\r\n";
  const Text list = " a.cn/1\n" + autumn;
  // A heading alone is nothing new, nor is one whose links are known. The list then comes back
  // untouched, with its leading blank and its bare "\n".
  EXPECT_EQ(list_with(list, winter + "a.cn/1\r\n" + winter), list);
  // Here http and https count as the same link, whereas tidying keeps them as two lines.
  EXPECT_EQ(list_with("https://a.cn/1", winter + "http://a.cn/1\r\n"), "https://a.cn/1");
  // Both autumn headings bring nothing new and are dropped. Winter comes with a.cn/2 alone,
  // because a.cn/1 is in the list.
  EXPECT_EQ(list_with("a.cn/1", autumn + "a.cn/1\r\n" + winter + "a.cn/1\r\na.cn/2\r\n" + autumn),
            "a.cn/1\r\n" + winter + "a.cn/2\r\n");
}

TEST(LinkList, DroppedFiles) {
  const TemporaryFolder folder;
  write_file(folder / "a.txt", "-------->女装<--------\nhttp://a.cn/1");
  write_file(folder / "b.txt", "http://a.cn/2");
  write_file(folder / "empty.txt", "\r\n");
  const auto dropped = [](View list, const std::vector<Path>& files) {
    return joined(lines(list_with_files(list, files)));
  };
  // Text files with lines in them take the place of the old list, so "old" is gone. The link of
  // b.txt has no heading and moves to the front, though its file was dropped last. The table is
  // not read but noted by its path.
  EXPECT_EQ(dropped("old", {"/goods.csv", folder / "a.txt", folder / "empty.txt", folder / "b.txt"}),
            "http://a.cn/2|-------->女装<--------|http://a.cn/1|/goods.csv|");
  // A table without any text file is added to the old list. Its path becomes a file address in
  // which "ö" is written as its two UTF-8 bytes, %C3%B6, while the blank stays.
  EXPECT_EQ(dropped("old", {"/björn/a b.csv"}), "old|file:///bj%C3%B6rn/a b.csv|");
  // The two bytes in front are the byte order mark, by which a reader knows which half of each
  // UTF-16 unit comes first.
  for (const auto& [mark, charset] : {std::pair{"\xFF\xFE", "UTF-16LE"}, {"\xFE\xFF", "UTF-16BE"}}) {
    write_file(folder / "unicode.txt",
               mark + converted("网址\t价格\r\nhttp://a.cn/裙/3\t9", "UTF-8", charset).value());
    // Titles and price are dropped as in copied text, so of two rows only the link is left.
    EXPECT_EQ(dropped("old", {folder / "unicode.txt"}), "http://a.cn/裙/3|") << charset;
  }
  // A file that gives no lines must not empty the list. Only empty.txt was written above.
  for (const char* ignored : {"empty.txt", "missing.txt", "a.TXT", "a.png"})
    EXPECT_EQ(dropped("old", {folder / ignored}), "old|") << ignored;
}

TEST(LinkList, SurvivesTheProgram) {
  const TemporaryFolder folder;
  SavedList list(folder / "url.txt");
  // No file yet counts as an empty list and doesn't forbid saving, as the next line shows.
  EXPECT_EQ(list.load(), "");
  EXPECT_TRUE(list.save("http://a.cn/1\nhttp://a.cn/2"));
  // A second object sees only what reached the disk. Each line ends in "\r\n" there, the last one
  // too.
  EXPECT_EQ(SavedList(folder / "url.txt").load(), "http://a.cn/1\r\nhttp://a.cn/2\r\n");

  // An older version glued the first link to the hint in the empty box.
  write_text(folder / "url.txt",
             "复制淘宝、天猫、阿里等网店的商品连接地址粘贴到此文本框里，每行一个。http://a.cn/1\r\n");
  EXPECT_EQ(SavedList(folder / "url.txt").load(), "http://a.cn/1\r\n");

  // Finished links are noted beside the list, until it is written again.
  EXPECT_TRUE(list.save("http://a.cn/1\nhttp://a.cn/2\nhttp://a.cn/1\nhttp://a.cn/12"));
  const Bytes before = read_file(folder / "url.txt").value();
  // One link is a beginning of the other, so a removal that compared less than whole lines would
  // show below.
  EXPECT_TRUE(list.remove("http://a.cn/1") && list.remove("http://a.cn/12"));
  // Removing must leave the list's own file as it was, byte for byte.
  EXPECT_EQ(read_file(folder / "url.txt"), before);
  SavedList next(folder / "url.txt");
  // Of the two equal links only one was finished, and the first of them goes: 1, 2, 1, 12 becomes
  // 2, 1.
  EXPECT_EQ(next.load(), "http://a.cn/2\r\nhttp://a.cn/1\r\n");
  // This object loaded notes that another one had made. Its own must be added to them, not replace
  // them, or the links finished earlier would come back.
  EXPECT_TRUE(next.remove("http://a.cn/2"));
  EXPECT_EQ(SavedList(folder / "url.txt").load(), "http://a.cn/1\r\n");
  // Saving makes the old notes void. Otherwise both links, finished in the list before, would be
  // missing when it is loaded next.
  EXPECT_TRUE(list.save("http://a.cn/1\nhttp://a.cn/2"));
  EXPECT_EQ(SavedList(folder / "url.txt").load(), "http://a.cn/1\r\nhttp://a.cn/2\r\n");

  // The program died between writing a new list and forgetting what was finished in the older one.
  EXPECT_TRUE(list.remove("http://a.cn/1"));
  // Writes the file behind the object's back, so that the note about the first link remains beside
  // a list it was not made for. The link must be kept.
  write_file(folder / "url.txt", "http://a.cn/1\r\nhttp://a.cn/3\r\n");
  EXPECT_EQ(SavedList(folder / "url.txt").load(), "http://a.cn/1\r\nhttp://a.cn/3\r\n");
}

TEST(LinkList, AListThatCouldNotBeReadIsNotWrittenOver) {
  const TemporaryFolder folder;
  const Path file = folder / "url.txt";
  write_file(file, "http://a.cn/1\r\n");
  // Opens the folder to everybody, so that the other user can get in and it is the file alone that
  // refuses.
  std::filesystem::permissions(folder.path(), std::filesystem::perms::all);
  std::filesystem::permissions(file, std::filesystem::perms::none);
  const uid_t user = ::geteuid(), nobody = 65534;
  ASSERT_EQ(::seteuid(user == 0 ? nobody : user), 0);  // root may read everything
  {
    // The checks in this block don't end the test when they fail, so the line below still gives
    // the process its own user back.
    SavedList list(file);
    EXPECT_EQ(list.load(), "");
    // Loading gave "" just as for a missing file, but the object has to remember the difference:
    // writing now would replace links that nobody has seen.
    EXPECT_FALSE(list.save("http://a.cn/2"));
    EXPECT_FALSE(list.remove("http://a.cn/2"));
  }
  ASSERT_EQ(::seteuid(user), 0);
  std::filesystem::permissions(file, std::filesystem::perms::owner_all);
  EXPECT_EQ(SavedList(file).load(), "http://a.cn/1\r\n");
}
