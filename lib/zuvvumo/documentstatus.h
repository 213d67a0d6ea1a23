#pragma once

// How operations on documents, on style libraries and on their files end: 0, or one of these. Zuv::ErrorText
// has the words for them.
enum DocumentStatus : int {
    NotStorable = -1,  // contents, sizes or values that can't be used
    Malformed = -2,    // damaged, or of another kind
    NotOpen = -3,
    BoundElsewhere = -4,  // a style library of another document
    ReadFailed = -5,
    WriteFailed = -6,
    UnknownLayout = -7,  // or version
    UnknownColours = -8,
    NoMemory = -10,
    Cancelled = -11,  // by the user, who needs no message
    NotPossible = -12,
    NoDocument = -13,
    BadName = -18,
    PartlyRead = -20,  // the rest of the file is lost
    NothingToUndo = -20,
    NoSuchOperation = -21,
    NoSuchFile = -24,
    TooManyBits = -27,  // for each colour
    TooLarge = -28,     // for the format of the file
};
