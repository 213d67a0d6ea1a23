// The program's preferences, included by preferences.h and preferences.cpp with macros for its lines:
//
//     PREFERENCE(type, section, key, default[, check])     with getter and setter
//     READ_PREFERENCE(…)                                   only read: for users who edit the file
//
// A check is what the value must satisfy, else it counts as missing.

// ---- Display, painting and views
PREFERENCE(PrefBool, Settings, AntiAlias, true)
PREFERENCE(PrefBool, Settings, AntiAliasOptimise, false)
PREFERENCE(PrefBool, Settings, BrushOutline, true)
PREFERENCE(PrefColour, Settings, BackgroundColour, {223, 223, 223})
PREFERENCE(PrefBool, Settings, DisplayDocUnits, true)  // lengths in the document's own unit, else in the next
PREFERENCE(PrefInt, Settings, DisplayUnitType, 2, InRange<1, Zuv::LengthUnitCount - 1>)
PREFERENCE(PrefSize, Settings, CubicViewSize, {})
READ_PREFERENCE(PrefRect, Settings, DefaultWindowSize, {})
READ_PREFERENCE(PrefBool, Settings, FitWindowResize, true)
PREFERENCE(PrefInt, Settings, InfoPosMode, PixelAndDepth, InRange<PixelAndDepth, PositionShownEnd - 1>)
PREFERENCE(PrefBool, Settings, StatusbarMaterialVisible, true)
PREFERENCE(PrefBool, Settings, DisplayLockToggles, true)
READ_PREFERENCE(PrefBool, Settings, TabletEraserEnable, true)
READ_PREFERENCE(PrefInt, Settings, TabletEraserCursor, 3)
PREFERENCE(PrefInt, Settings, CutoutCursor, PictureCursor, InRange<0, CutoutCursorCount - 1>)
READ_PREFERENCE(PrefInt, Settings, MaxTextureSamples, 5)
READ_PREFERENCE(PrefInt, Settings, IconFileSize, 48)  // pixels of a style's picture

// ---- Memory
PREFERENCE(PrefInt, Settings, UndoBufferKB, 65536)
READ_PREFERENCE(PrefInt, Settings, TileFreeListSize, 512)
READ_PREFERENCE(PrefInt, Settings, TileFreeListTimeout, 10000)  // milliseconds without input

// ---- Cutouts, shadows and the tweak tool
PREFERENCE(PrefBool, Settings, LoadSettings, true)  // start with the settings of the last run
PREFERENCE(PrefBool, Settings, GenerateShadows, true)
PREFERENCE(PrefFraction, Settings, ShadowStrength, 0.4f)
PREFERENCE(PrefFloat, Settings, ShadowSpread, 0.0f)
PREFERENCE(PrefVector, Settings, ShadowDir, (Zuv::Vector<3>{1, 1, 1}.unit()))
PREFERENCE(PrefColour, Settings, ShadowCol, {})
PREFERENCE(PrefInt, Settings, CMBlend, 0, InRange<0, BlendTypeCount - 1>)
PREFERENCE(PrefFraction, Settings, CMBlendAlpha, 1.0f)
PREFERENCE(PrefDouble, Settings, TweakNormalDistance, 10.0)
PREFERENCE(PrefDouble, Settings, TweakShiftDistance, 100.0)

// ---- Documents. What colour management keeps is in toolkit/colourmanagement.h
PREFERENCE(PrefString, Settings, DefaultArtist, {})
PREFERENCE(PrefString, Settings, DefaultCopyright, {})
PREFERENCE(PrefData, Settings, PageFormat, {})

// ---- Colour picker and palette
PREFERENCE(PrefString, Settings, PaletteFile, {})
PREFERENCE(PrefInt, Settings, PaletteSort, 0)
PREFERENCE(PrefInt, Settings, PaletteView, 0)
PREFERENCE(PrefInt, Settings, PaletteGrid, 0)
PREFERENCE(PrefSize, Settings, PalettePatch, {})
PREFERENCE(PrefInt, Settings, ColourPickerSliderMode, 1)

// ---- Style browser, selector and recorder
PREFERENCE(PrefBool, Settings, StyleBrowserVisible, true)
PREFERENCE(PrefBool, Settings, StyleBrowserToolbar, false)
PREFERENCE(PrefBool, Settings, StyleBrowserInfoTip, true)
PREFERENCE(PrefRect, Settings, StyleBrowserRect, {})
PREFERENCE(PrefFloat, Settings, StyleBrowserSplitRatio, 0.0f)
PREFERENCE(PrefFloat, Settings, StyleBrowserDetailsSplitRatio, 0.0f)
PREFERENCE(PrefString, Settings, StyleBrowserFields, {})
PREFERENCE(PrefString, Settings, StyleBrowserColumns, {})
READ_PREFERENCE(PrefColour, Settings, StyleBrowserNewTextColour, {})
READ_PREFERENCE(PrefColour, Settings, StyleBrowserUpdatedTextColour, {})
READ_PREFERENCE(PrefBool, Settings, StyleBrowserMenuUpdatedNew, false)
PREFERENCE(PrefString, Settings, StyleSelectorSettings, {})
PREFERENCE(PrefInt, StyleLibraries, StartupLibrary, -1)
PREFERENCE(PrefString, StyleLibraries, StartupCategoryName, {})

// ---- Palette windows
PREFERENCE(PrefString, Settings, TabSettings, {})  // which palettes are docked together
PREFERENCE(PrefBool, Settings, ToolboxVisible, true)
PREFERENCE(PrefPoint, Settings, ToolboxPosition, {})
PREFERENCE(PrefBool, Settings, ToolboxLocksVisible, true)
PREFERENCE(PrefPoint, Settings, ToolboxLocksPosition, {})
PREFERENCE(PrefBool, Settings, LockSettingsVisible, false)
PREFERENCE(PrefPoint, Settings, LockSettingsPosition, {})
PREFERENCE(PrefBool, Settings, ColourTextureGrainVisible, true)
PREFERENCE(PrefPoint, Settings, ColourTextureGrainPosition, {})
PREFERENCE(PrefPoint, Settings, ColourTexturePosition, {})
PREFERENCE(PrefPoint, Settings, GrainFadePosition, {})
PREFERENCE(PrefBool, Settings, ToolOptionsVisible, true)
PREFERENCE(PrefPoint, Settings, ToolOptionsPosition, {})
PREFERENCE(PrefBool, Settings, AdvancedSettingsVisible, false)
PREFERENCE(PrefPoint, Settings, AdvancedSettingsPosition, {})
PREFERENCE(PrefBool, Settings, DynamicSettingsVisible, false)
PREFERENCE(PrefPoint, Settings, DynamicSettingsPosition, {})
PREFERENCE(PrefBool, Settings, CutoutManagerVisible, false)
PREFERENCE(PrefPoint, Settings, CutoutManagerPosition, {})
PREFERENCE(PrefBool, Settings, LayerManagerVisible, false)
PREFERENCE(PrefPoint, Settings, LayerManagerPosition, {})
PREFERENCE(PrefBool, Settings, NavigateVisible, false)
PREFERENCE(PrefPoint, Settings, NavigatePosition, {})
PREFERENCE(PrefSize, Settings, NavigateSize, {})
PREFERENCE(PrefBool, Settings, MaterialsVisible, false)
PREFERENCE(PrefPoint, Settings, MaterialsPosition, {})
READ_PREFERENCE(PrefBool, Settings, ProgressBarVisible, true)
READ_PREFERENCE(PrefPoint, Settings, ProgressBarPosition, {})
READ_PREFERENCE(PrefString, Settings, ProgressBarDelay, {})
PREFERENCE(PrefBool, Settings, HelpVisible, false)
PREFERENCE(PrefRect, Settings, HelpRect, {})
PREFERENCE(PrefBool, Settings, StyleRecorderVisible, false)
PREFERENCE(PrefRect, Settings, StyleRecorderRect, {})
