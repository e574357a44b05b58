// What ends the program from outside: a shutdown, Ctrl+C in the terminal that it was started from, and the end of that terminal.
// The web view's processes are told, too. They hold the last words, so they live on until the program is gone.
#pragma once

#include <functional>

namespace folvane::app {

// To be called before the first page is made. `save_and_end` is called once, on a thread of its own, and returns at once. Whatever
// hangs then, the program is gone soon.
void when_ended_from_outside(std::function<void()> save_and_end);

// For a thread that starts another program, which is to end like any.
void let_children_be_ended();

}
