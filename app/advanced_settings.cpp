/*
 * Copies settings from the store into the controls of a dialog, previews the folder title and the
 * picture titles while they are edited, and writes changes back when the user saves. Tables tie
 * controls to pointers into the store, and load() and save() both walk them. The constructor's
 * order matters: load() fills the controls, shown_ then records their values, and the signals of
 * the controls are connected last. save() compares with shown_, so settings the user left alone
 * are not overwritten with what the window held. The folder's title is kept in template_, from
 * which its ticked parts are added and removed.
 */
#include "app/advanced_settings.h"

#include <QMetaProperty>
#include <algorithm>

#include "platform/gui/text.h"
#include "toolkit/names.h"
#include "ui_advanced_settings.h"

namespace {
constexpr std::size_t longest_affix = 12;  // bytes: six Chinese characters

// What folders are called while the user has put together no title of his own.
QString title_or_usual(const QString& chosen) {
  return chosen.isEmpty() ? QStringLiteral("商品ID或日期_Kolvane_商品标题") : chosen;
}

// The value of a control: whether it is ticked, a number or a text.
QVariant value_of(const QWidget* control) {
  // Qt control classes name one property as the user's: checked for buttons, value for spin boxes,
  // text for line edits, current text for combo boxes. A plain container has none and gives an
  // invalid QVariant, so the constructor can record such widgets without sorting them out.
  return control->metaObject()->userProperty().read(control);
}

// What a box in front of a text holds: nothing while the box is not ticked.
Text affix(const QAbstractButton* box, const QLineEdit* text) {
  // The preview and save() both go through here, so they cut the text alike. load() reads an empty
  // result back as an unticked box.
  return box->isChecked() ? shorten(strip_file_name_characters(from_qstring(text->text())), longest_affix)
                          : Text();
}
}  // namespace

AdvancedSettings::AdvancedSettings(QWidget* parent, SettingsStore& store)
    : QDialog(parent), store_(store), form_(std::make_unique<Ui::AdvancedSettingsForm>()) {
  form_->setupUi(this);
  // Must run before the signals are connected: ticking a title part would otherwise reach
  // toggle_folder_title_part() and edit template_ while it is being loaded.
  load();
  // changed() looks controls up with at(), which throws for a missing one, so a control that
  // save() asks about has to lie somewhere below 内容.
  for (const QWidget* control : form_->内容->findChildren<QWidget*>()) shown_[control] = value_of(control);
  connect_folder_title();
  connect_picture_title();
  for (const Limit& limit : limits()) {
    // load() set the boxes before this connection existed, so the first state has to be set by
    // hand.
    limit.number->setEnabled(limit.box->isChecked());
    connect(limit.box, &QAbstractButton::toggled, limit.number, &QWidget::setEnabled);
  }
  // While 单选框10 is chosen, 选择框19 must stay ticked. Listening to both means that unticking the box
  // ticks it again at once; the nested call then finds nothing to change and the signals end.
  const auto keep_kinds_whole = [this] {
    if (form_->单选框10->isChecked()) form_->选择框19->setChecked(true);
  };
  connect(form_->单选框10, &QAbstractButton::toggled, this, keep_kinds_whole);
  connect(form_->选择框19, &QAbstractButton::toggled, this, keep_kinds_whole);
  connect(form_->超级按钮1, &QPushButton::clicked, this, &AdvancedSettings::history_asked);
  connect(form_->按钮1, &QPushButton::clicked, this, &AdvancedSettings::save);
}

// Defined here because the unique_ptr needs the complete form class to delete it, and the header
// only declares that class.
AdvancedSettings::~AdvancedSettings() = default;

// Ties on/off controls to their flags for loading and saving alike, so one new row here covers
// both directions. The pointers lead into store_, which the window doesn't own and which must
// outlive it.
std::vector<std::pair<QAbstractButton*, bool*>> AdvancedSettings::boxes() {
  // The names are bound by position, not by name: they must follow the order in which
  // SettingsStore declares its members, and there must be as many of them.
  auto& [naming, pictures, records, batch, comments, words] = store_;
  return {{form_->选择框8, &records.no_linked_colours},
          {form_->选择框9, &records.title_and_link},
          {form_->选择框10, &records.main_pictures},
          {form_->选择框11, &records.colours},
          {form_->选择框12, &batch.silent_end},
          {form_->选择框13, &batch.no_dated_folder},
          {form_->选择框14, &records.tables},
          {form_->选择框15, &batch.keeps_cookies},
          {form_->选择框16, &pictures.only_first_main},
          {form_->选择框17, &records.raw_titles},
          {form_->选择框18, &pictures.no_linked_pictures},
          {form_->选择框19, &naming.kinds_together},
          {form_->选择框20, &naming.位置编号},
          {form_->选择框21, &records.descriptions},
          {form_->选择框22, &batch.frees_memory},
          {form_->选择框23, &records.local_page},
          {form_->选择框24, &records.remote_page},
          {form_->选择框25, &naming.folder_name_in_pictures},
          {form_->选择框27, &batch.skips_history},
          {form_->选择框28, &naming.plain_description_numbers},
          {form_->选择框32, &pictures.no_gif},
          {form_->选择框33, &pictures.no_png},
          {form_->选择框36, &batch.adds_collected_links},
          {form_->选择框37, &batch.double_click_empties},
          {form_->选择框38, &batch.passes_over_checks},
          {form_->选择框41, &naming.colours_without_number},
          {form_->单选框1, &batch.plain_mode},
          {form_->单选框2, &batch.popup_mode},
          {form_->单选框10, &batch.listing_mode},
          {form_->单选框3, &batch.reminds_of_updates},
          {form_->单选框4, &batch.updates_at_start},
          {form_->单选框5, &batch.never_updates},
          {form_->单选框6, &naming.named_by_id},
          {form_->单选框7, &naming.named_by_title},
          {form_->单选框8, &naming.named_by_folder},
          {form_->单选框9, &naming.named_by_kind},
          {form_->单选框11, &naming.named_by_nothing}};
}

// The switch and its number are stored apart, so a limit that is turned off keeps its number for
// the next time.
std::vector<AdvancedSettings::Limit> AdvancedSettings::limits() {
  PictureFilterSettings& pictures = store_.pictures;
  return {{form_->选择框26, form_->编辑框8, &pictures.limits_description, &pictures.description_width},
          {form_->选择框29, form_->编辑框11, &pictures.limits_main, &pictures.main_width},
          {form_->选择框30, form_->编辑框12, &pictures.limits_colours, &pictures.colour_width},
          {form_->选择框31, form_->编辑框13, &pictures.limits_mobile, &pictures.mobile_width},
          {form_->选择框34, form_->编辑框14, &pictures.drops_narrow, &pictures.least_width},
          {form_->选择框35, form_->编辑框15, &pictures.drops_low, &pictures.least_height}};
}

std::vector<std::pair<QSpinBox*, int*>> AdvancedSettings::numbers() {
  return {{form_->编辑框16, &store_.comments.评论开始页},
          {form_->编辑框17, &store_.comments.评论结束页},
          {form_->编辑框18, &store_.naming.first_number},
          {form_->编辑框19, &store_.naming.number_step}};
}

std::vector<std::pair<QLineEdit*, Text*>> AdvancedSettings::names() {
  FolderNamingSettings& naming = store_.naming;
  return {{form_->编辑框4, &naming.主图标题},   {form_->编辑框5, &naming.属性图标题},
          {form_->编辑框6, &naming.细节图标题}, {form_->编辑框7, &naming.其他图标题},
          {form_->编辑框9, &naming.评论图标题}, {form_->编辑框10, &naming.手机图标题}};
}

// The caption of such a box is itself the piece of text that goes into the folder's title. Parts
// are found and removed by caption, so no caption may contain another.
std::vector<QAbstractButton*> AdvancedSettings::title_parts() {
  return {form_->选择框3, form_->选择框4, form_->选择框5, form_->选择框6, form_->选择框7, form_->选择框39};
}

void AdvancedSettings::load() {
  const FolderNamingSettings& naming = store_.naming;
  // One choice in each group is set first, as the fallback when none of the group's flags is on in
  // the store.
  form_->单选框1->setChecked(true), form_->单选框3->setChecked(true), form_->单选框11->setChecked(true);
  // Check boxes take their flag either way, but radio buttons only a flag that is on. Qt doesn't
  // let the chosen button of an exclusive group be unchecked directly; it yields when another is
  // chosen. If two flags of one group were on, the later row in boxes() would win.
  for (const auto& [box, on] : boxes())
    if (*on || !qobject_cast<QRadioButton*>(box)) box->setChecked(*on);
  for (const Limit& limit : limits()) limit.box->setChecked(*limit.on), limit.number->setValue(*limit.value);
  for (const auto& [box, value] : numbers()) box->setValue(*value);
  for (const auto& [box, name] : names()) box->setText(to_qstring(*name));

  // Both copies start with the usual title when none is stored. They are then equal, so saving an
  // untouched window doesn't write the usual title into the settings.
  template_ = shown_template_ = title_or_usual(to_qstring(naming.文件夹标题));
  for (QAbstractButton* part : title_parts()) part->setChecked(template_.contains(part->text()));
  // The store has no flag for the text in front or behind: that it isn't empty is what ticks the
  // box.
  form_->选择框1->setChecked(!naming.文件夹标题前.empty());
  form_->编辑框2->setText(to_qstring(naming.文件夹标题前));
  form_->选择框2->setChecked(!naming.文件夹标题后.empty());
  form_->编辑框3->setText(to_qstring(naming.文件夹标题后));
  // "a" stands for the first entry; any other value, an empty one included, selects the second.
  // save() writes "a" and "b" by the same rule.
  form_->组合框2->setCurrentIndex(naming.number_side == "a" ? 0 : 1);
  form_->组合框1->setCurrentIndex(naming.number_direction == "a" ? 0 : 1);
  form_->选择框40->setChecked(naming.numbered_by_kind == "a");
}

void AdvancedSettings::connect_folder_title() {
  const auto preview = [this] { preview_folder_title_template(); };
  for (QAbstractButton* part : title_parts())
    connect(part, &QAbstractButton::toggled, this, [this, part] { toggle_folder_title_part(part); });
  connect(form_->标签2, &QPushButton::clicked, this, &AdvancedSettings::append_folder_title_separator);
  for (QAbstractButton* box : {form_->选择框1, form_->选择框2, form_->选择框20})
    connect(box, &QAbstractButton::toggled, this, preview);
  for (QLineEdit* text : {form_->编辑框2, form_->编辑框3}) {
    connect(text, &QLineEdit::textChanged, this, preview);
    // The text is cut when the user leaves the box, not while he types, since setText() moves the
    // cursor to the end. Until then the preview already shows the cut form, because affix() cuts
    // as well.
    connect(text, &QLineEdit::editingFinished, text, [text] {
      text->setText(
          to_qstring(shorten(strip_file_name_characters(from_qstring(text->text())), longest_affix)));
    });
  }
  // Nothing has been signalled since the connections were made, so the first preview has to be
  // asked for.
  preview_folder_title_template();
}

void AdvancedSettings::connect_picture_title() {
  const auto preview = [this] { preview_picture_title_style(); };
  for (QAbstractButton* style :
       {form_->单选框6, form_->单选框7, form_->单选框8, form_->单选框9, form_->单选框11})
    connect(style, &QAbstractButton::toggled, this, preview);
  for (QComboBox* choice : {form_->组合框1, form_->组合框2})
    connect(choice, &QComboBox::currentIndexChanged, this, preview);
  for (QSpinBox* number : {form_->编辑框18, form_->编辑框19})
    connect(number, &QSpinBox::valueChanged, this, preview);
  // 单选框8 and 选择框25 mirror each other. Choosing the radio button ticks the box, and choosing
  // another style unticks it.
  connect(form_->单选框8, &QAbstractButton::toggled, form_->选择框25, &QAbstractButton::setChecked);
  connect(form_->选择框25, &QAbstractButton::toggled, this, [this](bool on) {
    // Unticking the box must leave some style chosen, so 单选框9 takes over. The comparison ends the
    // round trip: when the radio button itself set the box, both agree already and nothing more
    // happens.
    if (on != form_->单选框8->isChecked()) (on ? form_->单选框8 : form_->单选框9)->setChecked(true);
  });
  preview_picture_title_style();
}

void AdvancedSettings::toggle_folder_title_part(const QAbstractButton* part) {
  const QString caption = part->text();
  // The caption goes together with the separator behind it, or alone if none follows. With the
  // parts A and B, "A_B" without A becomes "B", and without B it becomes "A_". A part that is
  // already in the title isn't added twice, and a new one is added at the end without a separator.
  if (!part->isChecked())
    template_.remove(caption + u'_').remove(caption);
  else if (!template_.contains(caption))
    template_ += caption;
  preview_folder_title_template();
}

void AdvancedSettings::append_folder_title_separator() {
  // A separator neither begins the title nor follows another one.
  if (!template_.isEmpty() && !template_.endsWith(u'_')) template_ += u'_';
  preview_folder_title_template();
}

void AdvancedSettings::preview_folder_title_template() {
  form_->编辑框2->setEnabled(form_->选择框1->isChecked());
  form_->编辑框3->setEnabled(form_->选择框2->isChecked());
  // The texts in front and behind join the title without a separator. With 选择框20 ticked, "春" in
  // front, "A_B" as the title and "x" behind, the label reads "位置编号_春A_Bx". An empty template_
  // shows as the usual title.
  form_->标签10->setText((form_->选择框20->isChecked() ? QStringLiteral("位置编号_") : QString()) +
                         to_qstring(affix(form_->选择框1, form_->编辑框2)) + title_or_usual(template_) +
                         to_qstring(affix(form_->选择框2, form_->编辑框3)));
}

void AdvancedSettings::preview_picture_title_style() {
  QString style;
  // With 单选框11 chosen none of these is checked, so style stays empty and the examples are bare
  // numbers.
  for (const QAbstractButton* choice : {form_->单选框6, form_->单选框7, form_->单选框8, form_->单选框9})
    if (choice->isChecked()) style = choice->text();
  // The second entry of 组合框1 counts downwards. With first number 5 and step 2, the first entry
  // gives 5, 7, 9 and the second 5, 3, 1.
  const int step = form_->组合框1->currentIndex() == 0 ? form_->编辑框19->value() : -form_->编辑框19->value();
  QStringList examples;
  for (int i = 0; i < 3; ++i) {
    const QString number = QString::number(form_->编辑框18->value() + i * step);
    const bool left = form_->组合框2->currentIndex() == 0;
    // The number stands in front of the style for the first entry of 组合框2 and behind it for the
    // second: "5_" and the caption, or the caption and "_5".
    examples += style.isEmpty() ? number : left ? number + u'_' + style : style + u'_' + number;
  }
  form_->标签11->setText(examples.join(u'、') + QStringLiteral(" ……"));
}

bool AdvancedSettings::changed(const QWidget* control) const {
  const auto differs = [this](const QWidget* one) { return value_of(one) != shown_.at(one); };
  if (!qobject_cast<const QRadioButton*>(control)) return differs(control);
  // A radio button counts as changed if any in its group did, so that save() writes the flags of
  // the whole group. Say the window opened with A, the store moved on to B meanwhile, and the user
  // picks C: B's own button looks the same as before, yet its flag must be cleared, or B and C
  // would both be on. This needs the group's buttons to be direct children of one parent.
  const auto group = control->parentWidget()->findChildren<QRadioButton*>(Qt::FindDirectChildrenOnly);
  return std::ranges::any_of(group, differs);  // Of choices that exclude each other, none changes alone.
}

// Saves only what the user changed in this window: other settings may have changed since it opened.
void AdvancedSettings::save() {
  // The flags are written one by one; for radio buttons changed() answers for the whole group, so
  // the old choice is cleared along with setting the new one.
  for (const auto& [box, on] : boxes())
    if (changed(box)) *on = box->isChecked();
  for (const Limit& limit : limits()) {
    if (changed(limit.box)) *limit.on = limit.box->isChecked();
    // A number typed before its limit was unticked again is dropped, and the stored one stays.
    if (changed(limit.number) && limit.box->isChecked()) *limit.value = limit.number->value();
  }
  for (const auto& [box, value] : numbers())
    if (changed(box)) *value = box->value();
  for (const auto& [box, name] : names())
    if (changed(box)) *name = from_qstring(box->text());

  FolderNamingSettings& naming = store_.naming;
  // Compared with the title first shown rather than with the store, so a title stored by others
  // meanwhile survives if the user left this one alone.
  if (template_ != shown_template_) naming.文件夹标题 = from_qstring(template_);
  // One stored text stands for both the box and the line, so a change of either rewrites it.
  // Unticking the box stores an empty text.
  if (changed(form_->选择框1) || changed(form_->编辑框2))
    naming.文件夹标题前 = affix(form_->选择框1, form_->编辑框2);
  if (changed(form_->选择框2) || changed(form_->编辑框3))
    naming.文件夹标题后 = affix(form_->选择框2, form_->编辑框3);
  if (changed(form_->组合框2)) naming.number_side = form_->组合框2->currentIndex() == 0 ? "a" : "b";
  if (changed(form_->组合框1)) naming.number_direction = form_->组合框1->currentIndex() == 0 ? "a" : "b";
  if (changed(form_->选择框40)) naming.numbered_by_kind = form_->选择框40->isChecked() ? "a" : "b";
  // This box is a title part as well: its caption travels in template_, while its state is also
  // kept as a flag of the batch.
  if (changed(form_->选择框39)) store_.batch.line_number_in_folder = form_->选择框39->isChecked();
  // Comes after the last change, so that it sees the settings in their new combination, and before
  // accept(), whose listeners then find them finished.
  keep_usable(store_);
  accept();
}
