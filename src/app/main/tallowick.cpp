/*
 * Starts the program with its arguments and the interface files.
 */
#include "interface_files.h"
#include "program.h"

int main(int count, char** values) {
    return tallowick::run({values, values + count}, tallowick::interface_files());
}
