/*
 * Keeps the application alive in main while RunProgram runs it, and returns its result.
 */
#include "app/main/application.h"
#include "platform/linux/program.h"

int main() {
  quorli::Application application;
  return quorli::RunProgram(application);
}
