// Exports a function under its plain C name, returning 42.
extern "C" [[gnu::visibility("default")]] int SampleAnswer() {
    return 42;
}
