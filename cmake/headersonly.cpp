// Stands in for the source files of a library that has only headers so far.
