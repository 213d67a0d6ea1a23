#pragma once

class TsvStyle;

// As the user asks for it: the tools take on what the style sets. The status bar says when the program
// doesn't have its tool. Nothing for a command.
void ApplyChosenStyle(TsvStyle& style);
