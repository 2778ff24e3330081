#pragma once
// Calls `quit` when a signal such as SIGTERM or the end of the session asks the program to end, so that it
// ends in order.
#include <functional>

class QObject;

void on_end_asked(QObject* context, std::function<void()> quit);
