#pragma once
// SIGTERM, SIGINT and the end of the session ask the program to quit in order.
#include <functional>

class QObject;

void on_end_asked(QObject* context, std::function<void()> quit);
