#pragma once
// Calls `quit` when a signal such as SIGTERM or the end of the session asks the program to end, so that it
// ends in order. `save` is called before: the user may still cancel the end of the session then, and some
// desktops ask for it at any time.
#include <functional>

class QObject;

void on_end_asked(QObject* context, std::function<void()> save, std::function<void()> quit);
