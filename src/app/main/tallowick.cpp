#include "program.h"

int main(int count, char** values) { return tallowick::run({values, values + count}); }
