#include "plan/mapedit/tools/TextSearch.h"

#include "maplib/draw/RitaText.h"
#include "maplib/store/LagraTxt.h"
#include "platform/base/Text.h"

void TextSearch::find(const Wanted& wanted) {
    hits_.emplace();
    current_ = 0;
    registerText_ = wanted.registerText;
    const auto matches = [&](const QString& text) {
        return Text::wildcardMatch(wanted.pattern, text, Qt::CaseInsensitive);
    };
    const int first = wanted.code.value_or(0), last = wanted.code.value_or(Codes::of(ObjectType::Text) - 1);
    for (int code = first; code <= last; ++code) {
        const auto groups = mapStore().texts(code);
        for (auto group = groups.begin(); group != groups.end(); ++group)
            for (const TextPlacement& placement : group->placements)
                if (matches(registerText_ ? group->name : placement.text))
                    hits_->push_back({code, group.ref(), placement.id});
    }
}

bool TextSearch::choose(const Hit& hit) {
    if (!mapStore().groupSlots().find(hit.group))
        return false;
    LagraTxt::Buffer().code = hit.code;
    LagraTxt::SetCurrentGroup(hit.group);
    for (bool more = LagraTxt::FirstPlacement(); more; more = LagraTxt::NextPlacement())
        if (LagraTxt::CurrentPlacement()->id == hit.placement)
            return true;
    return false;
}

std::optional<int> TextSearch::choose() const {
    const SymbolModeScope texts(false);
    if (count() <= 0 || !choose((*hits_)[size_t(current_)]))
        return {};
    return (*hits_)[size_t(current_)].code;
}

void TextSearch::replace(const Hit& hit, const QString& with, Box& changed) const {
    const SymbolModeScope texts(false);
    if (!choose(hit))
        return;
    if (registerText_) {
        LagraTxt::SetGroupText(with);
        return LagraTxt::ReplaceGroupText();
    }
    RitaText::MeasureText(changed);
    if (!RitaText::ReplaceCurrentText({}, with, false))
        RitaText::MeasureText(changed);
}

Box TextSearch::replace(const QString& with) {
    Box changed;
    if (count() <= 0)
        return changed;
    const Hit hit = (*hits_)[size_t(current_)];
    replace(hit, with, changed);
    std::erase_if(*hits_, [&](const Hit& other) { // a register text is that of all its places
        return other.group == hit.group && (registerText_ || other.placement == hit.placement);
    });
    step(0);
    return changed;
}

Box TextSearch::replaceAll(const QString& with) {
    Box changed;
    for (const Hit& hit : hits_.value_or(std::vector<Hit>()))
        replace(hit, with, changed);
    clear();
    return changed;
}
