// Stands between clients and the server at the given port, until its standard input closes. The
// first answer to each change gets lost.

#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "tests/support/faulty_line.h"

int main(int, char** arguments) {
  quorli::FaultyLine line(std::atoi(arguments[1]));
  line.LoseFirstAnswers();
  std::printf("%d\n", line.port());
  std::fflush(stdout);
  while (std::getchar() != EOF) continue;
  _exit(0);  // clients may still be connected
}
