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
         "\nExec=" + quoted(program) + "\nIcon=" + icon.string() + "\nTerminal=false\nCategories=Network;\n";
}

// GNOME shows no files on its desktop, but every desktop has a menu of programs.
bool make_shortcuts(View name, View comment, const Path& icon) {
  const Bytes text =
      launcher(name, comment, path_from_qstring(QCoreApplication::applicationFilePath()), icon);
  for (const auto place : {QStandardPaths::DesktopLocation, QStandardPaths::ApplicationsLocation}) {
    const Path file = path_from_qstring(QStandardPaths::writableLocation(place)) / (Text(name) + ".desktop");
    if (!write_file(file, text)) return false;
    std::error_code failed;  // desktops start only launchers that are marked as programs
    std::filesystem::permissions(file, std::filesystem::perms::owner_exec, std::filesystem::perm_options::add,
                                 failed);
    if (failed) return false;
  }
  return true;
}
