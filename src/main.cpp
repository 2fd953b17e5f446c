#include <cstdio>

int main() {
    std::puts("Torvane has no window yet.");
    return 0;
}
