#include "platform/gui/shortcut.h"

#include <QCoreApplication>
#include <QStandardPaths>

#include "platform/gui/text.h"

namespace {
// The program's path for the line "Exec". The desktop reads the escapes of this line twice: first as those of
// any value, then as those of a command.
Bytes quoted(const Path& program) {
  Bytes word = "\"";
  for (const char letter : program.string()) {
    if (letter == '\\')
      word += "\\\\\\\\";
    else if (letter == '"' || letter == '`' || letter == '$')
      word.append("\\\\") += letter;
    else if (letter == '%')
      word += "%%";
    else
      word += letter;
  }
  return word + '"';
}
}  // namespace

Bytes launcher(View name, View comment, const Path& program, const Path& icon) {
  return "[Desktop Entry]\nType=Application\nName=" + Text(name) + "\nComment=" + Text(comment) +
         "\nExec=" + quoted(program) + "\nIcon=" + icon.string() + "\nTerminal=false\n";
}

bool make_desktop_shortcut(View name, View comment, const Path& icon) {
  const Path folder = path_from_qstring(QStandardPaths::writableLocation(QStandardPaths::DesktopLocation));
  const Path file = folder / (Text(name) + ".desktop");
  const Path program = path_from_qstring(QCoreApplication::applicationFilePath());
  if (!write_file(file, launcher(name, comment, program, icon))) return false;
  std::error_code failed;  // desktops start only launchers that are marked as programs
  std::filesystem::permissions(file, std::filesystem::perms::owner_exec, std::filesystem::perm_options::add,
                               failed);
  return !failed;
}
