#pragma once

#include <string_view>
#include <vector>

#include "kit/ui/control.h"
#include "kit/ui/property.h"

namespace quorli {

// The settings of a control as they are now, in their order.
std::vector<KW_Property> GetProperties(KW_Control& control);

// Sets those that the control has and ignores the rest. The second takes the properties from a node
// of an XML project file, its children.
void SetProperties(KW_Control& control, const std::vector<KW_Property>& properties);
void SetProperties(KW_Control& control, const DocNode& properties);

// One of them from its text; false when there is none of that name.
bool SetProperty(KW_Control& control, std::string_view name, std::string_view text);

}  // namespace quorli
