#pragma once

#include "guide_dataset.h"

namespace tallowick {

// A step with the given fields, written as JSON members in single quotes: sample_step("a",
// "'category':'accept'").
inline GuideStep sample_step(const std::string& id, const std::string& members = "") {
    std::string json = "'id':'" + id + "'";
    for (const std::string field : {"text", "section", "category"}) {
        if (!contains(members, "'" + field + "'")) json += ",'" + field + "':'note'";
    }
    return read_json<GuideStep>(
        "{" + replace_all(json + (members.empty() ? "" : ",") + members, "'", "\"") + "}");
}

}  // namespace tallowick
