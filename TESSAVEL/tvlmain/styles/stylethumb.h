#pragma once

#include <cstdint>
#include <string_view>

#include "platform/propertylist.h"
#include "tvlmain/styles/tsvstyle.h"
#include "zuvvumo/thumb.h"

class StyleLib;

// The small pictures that show a style, one for each of its fields.

// The picture for a field: a fixed icon, or what the style has stored. When it has none and render is set, it
// is made with the tools as they are, and stored. Null when there is none.
Zuv::Handle<Thumb> StyleThumbnail(TsvStyle& style, std::uint32_t field, ThumbInfo& info, bool render);

// Fixed icons. Null for tools that have none, and where the icon is missing.
Zuv::Handle<Thumb> ToolIcon(ToolMode mode, ThumbInfo& info);
Zuv::Handle<Thumb> EffectIcon(EffectType type, ThumbInfo& info);
Zuv::Handle<Thumb> StyleIcon(ThumbInfo& info);          // for a category
Zuv::Handle<Thumb> DefaultStyleThumb(ThumbInfo& info);  // for a style without a picture
Zuv::Handle<Thumb> SecondDefaultThumb(ThumbInfo& info);

// ---- What a style stores

// Null when there is no sound record.
Zuv::Handle<Thumb> ReadThumbnail(ThumbInfo& info, const Platform::PropertyDictionary& style,
                                 std::wstring_view key);
// False for a field that stores none. A null thumb takes the field's record away.
bool WriteThumbnail(TsvStyle& style, std::uint32_t field, const ThumbInfo& info, Thumb* thumb);
void MakeThumbnails(TsvStyle& style);  // those that it hasn't got
void RemoveThumbnails(TsvStyle& style, std::uint32_t fields);
// Makes it anew with the tools as they are. Where that can't be done, as without its file, the old one stays.
void RenewThumbnail(TsvStyle& style, std::uint32_t field);
Zuv::Handle<Thumb> FieldThumbnail(TsvStyle& style, std::uint32_t field, ThumbInfo& info, bool render);
