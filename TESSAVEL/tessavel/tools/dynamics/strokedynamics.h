#pragma once

// What makes the marks of a stroke differ, as the dynamics window sets it for any tool that lays marks. The
// members are those of the tool's own record; one that the record doesn't have is null.
struct StrokeDynamics {
    bool* useDynamics;
    int* spreadPercent;
    int* twist;
    int* sizeSpread;
    int* colourSpread;
    int* colourSpreadType;
    int* fadeType;
    int* dynamicOpacity;
    int* fade;
    // By the pen's pressure.
    bool* opacity;
    bool* shrink;
    bool* soften;

    // For now these settings have no use for it.
    bool canSpread = true, canShrink = true;
};

// Of a record whose members are called like BrushSettings'.
template <class Record>
StrokeDynamics DynamicsOf(Record& record) {
    StrokeDynamics d{&record.useDynamics,  &record.spreadPercent,    &record.twist,    nullptr,
                     &record.colourSpread, &record.colourSpreadType, &record.fadeType, &record.dynamicOpacity,
                     &record.fade,         &record.opacity,          nullptr,          nullptr};
    if constexpr (requires { record.sizeSpread; }) d.sizeSpread = &record.sizeSpread;
    if constexpr (requires { record.shrink; }) d.shrink = &record.shrink;
    if constexpr (requires { record.soften; }) d.soften = &record.soften;
    return d;
}

// All but whether they are used, as in a new record.
template <class Record>
void ResetDynamics(Record& record) {
    Record fresh;
    const StrokeDynamics from = DynamicsOf(fresh), to = DynamicsOf(record);
    for (int* StrokeDynamics::*value :
         {&StrokeDynamics::spreadPercent, &StrokeDynamics::twist, &StrokeDynamics::sizeSpread,
          &StrokeDynamics::colourSpread, &StrokeDynamics::colourSpreadType, &StrokeDynamics::fadeType,
          &StrokeDynamics::dynamicOpacity, &StrokeDynamics::fade})
        if (to.*value) *(to.*value) = *(from.*value);
    for (bool* StrokeDynamics::*flag :
         {&StrokeDynamics::opacity, &StrokeDynamics::shrink, &StrokeDynamics::soften})
        if (to.*flag) *(to.*flag) = *(from.*flag);
}
