#pragma once
// Message boxes that don't hold up the program.
#include <QString>
#include <functional>

class QMessageBox;
class QWidget;

void tell(QWidget* parent, const QString& title, const QString& text, std::function<void()> then = {});
QMessageBox* ask(QWidget* parent, const QString& title, const QString& text, std::function<void()> yes,
                 std::function<void()> no = {});
// For a long text, to read and copy.
void show_text(QWidget* parent, const QString& title, const QString& text);
