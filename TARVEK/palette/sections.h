/*
 * Makes what the palette's five sections hold, a function for each; the caller owns what it gets.
 */
#pragma once

#include <memory>

#include "tarvek/palette/settingssection.h"

std::unique_ptr<SettingsSection> MakeInfoSection();
std::unique_ptr<SettingsSection> MakeViewParamsSection();
std::unique_ptr<SettingsSection> MakeThumbnailsSection();
std::unique_ptr<SettingsSection> MakeStereogramSection();
std::unique_ptr<SettingsSection> MakeLightsSection();
