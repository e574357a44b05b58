#include <cstdio>

int main()
{
    std::puts("Folvane can't open a book in a window yet.");
}
