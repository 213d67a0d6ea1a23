#pragma once

#include <string>

#include "kstnkr/shaders/shader.h"
#include "kstnkr/xml/values.h"

namespace Zuv {

// A shader's name and parameters, within an element that is open.
void WriteShader(XMLWriter& writer, const SHADER& shader);

namespace XMLR {

// Reads the element with that tag into the shader, which must live as long. Its preset isn't applied yet.
Reader ReadShader(std::wstring tag, SHADER& shader);

}  // namespace XMLR
}  // namespace Zuv
