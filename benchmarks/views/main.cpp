#include "../support/ShownProgram.h"

int main(int argc, char** argv)
{
    runBenchmarks(argc, argv);
}
