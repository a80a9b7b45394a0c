// Part of every program of a sanitized build. Graphics drivers keep memory in modules that they
// unload again, and the leak checker can then no longer see who holds it.

extern "C" {

int dlclose(void*) { return 0; }

// Watching how modules get their thread-local memory, the checker mistakes a block that starts 16
// bytes into a page for one of an old C library, and crashes over it.
const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

// fontconfig finds parts of its patterns by offsets, which don't look like pointers. GLib never
// frees tables that another thread may still be reading, and web pages leave some of their scripts'
// memory. The H.265 encoder, which only tests use, loses a table.
const char* __lsan_default_suppressions() {
  return "leak:libdbus\nleak:libfontconfig\nleak:libglib\nleak:libjavascriptcoregtk\nleak:"
         "libx265\n";
}

// The threads of the software renderer and of the tests' HTTP server wait for each other in ways
// that the checker doesn't know.
const char* __tsan_default_suppressions() { return "race:swrast_dri.so\nrace:libcpp-httplib\n"; }
}
