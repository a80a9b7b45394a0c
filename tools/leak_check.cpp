// Part of every program of a sanitized build. Graphics drivers keep memory in modules that they
// unload again, and the leak checker can then no longer see who holds it.

extern "C" {

int dlclose(void*) { return 0; }

const char* __lsan_default_suppressions() { return "leak:libdbus\n"; }
}
