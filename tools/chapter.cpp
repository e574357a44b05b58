// Reads a Markdown chapter and prints what the program takes it for.
#include "folvane/chapter.hpp"
#include "folvane/base/files.hpp"
#include "folvane/import/markdown.hpp"

#include <iostream>

int main(int, char** arguments)
{
    using namespace folvane;
    std::cout << chapter::outline(import::markdown::read(*files::read(arguments[1])));
}
