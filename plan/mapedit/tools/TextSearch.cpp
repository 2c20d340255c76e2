#include "plan/mapedit/tools/TextSearch.h"

#include "maplib/draw/RitaText.h"
#include "maplib/store/LagraTxt.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/TextWork.h"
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
                    hits_->push_back({code, {group.ref(), placement.id}});
    }
}

std::optional<int> TextSearch::choose() const {
    if (count() <= 0 || !mapStore().find((*hits_)[size_t(current_)].text))
        return {};
    toolState().current.text = (*hits_)[size_t(current_)].text;
    return (*hits_)[size_t(current_)].code;
}

void TextSearch::replace(MapEdit& edit, const Hit& hit, const QString& with, Box& changed) const {
    TextGroup* group = edit.change(hit.text.group);
    TextPlacement* text = group ? TextHant::placementIn(*group, hit.text.placement) : nullptr;
    if (!text)
        return;
    if (registerText_) {
        group->name = with.left(LagraTxt::maxGroupText);
        return;
    }
    RitaText::MeasureText(ObjectType::Text, hit.code, *text, changed);
    if (!with.isEmpty()) {
        text->text = with.left(LagraTxt::maxText);
        RitaText::MeasureText(ObjectType::Text, hit.code, *text, changed);
        return;
    }
    deletedObjects().keep(ObjectType::Text, TextGroup{group->name, {*text}, group->attributes});
    if (group->placements.size() > 1)
        group->placements.erase(group->placements.begin() + (text - group->placements.data()));
    else
        edit.remove(hit.text.group);
}

Box TextSearch::replace(const QString& with) {
    Box changed;
    if (count() <= 0)
        return changed;
    const Hit hit = (*hits_)[size_t(current_)];
    MapEdit edit;
    replace(edit, hit, with, changed);
    edit.commit();
    std::erase_if(*hits_, [&](const Hit& other) { // a register text is that of all its places
        return registerText_ ? other.text.group == hit.text.group : other.text == hit.text;
    });
    step(0);
    return changed;
}

Box TextSearch::replaceAll(const QString& with) {
    Box changed;
    MapEdit edit;
    for (const Hit& hit : hits_.value_or(std::vector<Hit>()))
        replace(edit, hit, with, changed);
    edit.commit();
    clear();
    return changed;
}
