#pragma once

// What the program installs. Destroying it brings the harmless one back.
template <class Part>
class ProgramPart {
public:
    ProgramPart() = default;
    ProgramPart(const ProgramPart&) = delete;
    ProgramPart& operator=(const ProgramPart&) = delete;
    virtual ~ProgramPart() {
        if (installed_ == this) installed_ = nullptr;
    }

    void install() { installed_ = static_cast<Part*>(this); }
    static Part& current() {
        static Part& harmless = *new Part;  // never destroyed: documents may outlive the program's windows
        return installed_ ? *installed_ : harmless;
    }

private:
    static inline Part* installed_ = nullptr;
};
