#include "rivycmd/exchange/export/AttributeLines.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

AttributeLines::AttributeLines(const ExportJob& job, const QString& sheet) : job_(job) {
    LagraKod::SetupAttributeCodes('E', sheet);
    if (!LagraKod::LoadConversion(job.output.table, job.output.conversion))
        throw ExchangeError(QStringLiteral("Fel på attribut initialiseringen"));
    if (!LagraKod::SetConversionFilter(job.output.filter))
        throw ExchangeError(QStringLiteral("Fel på attribut filtrerings strängen"));
    for (int i = 0; fileItem_ < 0; ++i) {
        const auto item = LagraKod::GetConversionData(i);
        if (!item)
            break;
        if (item->kind == ConversionItem::Outside)
            loadFile(item->source, i);
    }
    for (int i = 0;; ++i) {
        const auto item = LagraKod::GetConversionData(i);
        if (!item)
            break;
        if (i != fileItem_)
            columns_.push_back({item->target, item->type, item->count, item->number, item->kind == ConversionItem::Name,
                                item->kind == ConversionItem::Number});
    }
    LagraKod::ComposePendingData();
}

void AttributeLines::loadFile(const QString& name, int item) {
    const bool plain = Paths::folderOf(name).isEmpty();
    const QString path = plain ? Paths::join(ProjUtil::MapFolder(), name) : name;
    const Text::Lines file = Text::readLines(path);
    if (!file.ok)
        throw ExchangeError(QStringLiteral("Attribut fil saknas: ") + path);
    fileItem_ = item;
    fileLines_ = file.lines;
    LagraKod::AddDataConversions(item + 1, fileLines_);
}

// Of the line that begins with the record's key; what follows it is one character and the fields.
QStringList AttributeLines::fileFields() const {
    const QByteArray key = LagraKod::CurrentKey();
    if (fileItem_ < 0 || key.isEmpty())
        return {};
    if (keyLength_ != key.size()) {
        keyLength_ = key.size();
        byKey_.clear();
        for (qsizetype i = fileLines_.size(); i-- > 0;) // the first line of a key counts
            if (const QByteArray line = Text::encode(fileLines_[i]); line.size() > keyLength_)
                byKey_.insert(line.left(keyLength_), i);
    }
    const auto found = byKey_.constFind(key);
    return found == byKey_.cend() ? QStringList() : fileLines_[*found].mid(keyLength_ + 1).split(u'\t');
}

void AttributeLines::fill(ExchangeObject& object) {
    object.attributes.clear();
    const QStringList fields = fileFields();
    int index = 0, field = 0;
    for (auto item = LagraKod::FirstConversionItem(); item; item = LagraKod::NextConversionItem())
        if (index++ != fileItem_) {
            QString text = value(*item, object, fields, field);
            if (text == QLatin1String(" "))
                text.clear();
            object.attributes += text;
        }
    ++number_;
}

QString AttributeLines::value(const LagraKod::ConversionValue& found, const ExchangeObject& object,
                              const QStringList& fields, int& field) const {
    const ConversionItem& item = found.item;
    const auto real = [&](double value) { return Numbers::formatFixed(value, item.number); };
    const auto alternative = [&](bool east) {
        if (!job_.alternative || job_.extent.east <= job_.extent.west)
            return QString();
        const double factor = job_.alternativeWidth / (job_.extent.east - job_.extent.west);
        return real((east ? object.label.x - job_.extent.west : job_.extent.north - object.label.y) * factor);
    };
    switch (item.kind) {
    case ConversionItem::Name: // the format's own name of the code
        return {};
    case ConversionItem::SecondName:
        return object.second;
    case ConversionItem::Code:
        return (item.type == 'S' ? QString(object.letterOfCode()) : QString()) + QString::number(object.code);
    case ConversionItem::X:
        return real(object.label.x);
    case ConversionItem::Y:
        return real(object.label.y);
    case ConversionItem::OtherX:
        return alternative(true);
    case ConversionItem::OtherY:
        return alternative(false);
    case ConversionItem::Text:
        return object.text;
    case ConversionItem::SecondText:
        return object.group;
    case ConversionItem::Placement:
        return QString::number(object.alignment);
    case ConversionItem::Direction:
        return real(job_.angleOf(object));
    case ConversionItem::Height: {
        constexpr double without = 20;
        if (object.isTextLike())
            return real(job_.ground(object.height));
        const double size = object.source == ObjectType::Point ? job_.names.extra(object.code).size : 0;
        return real(size > 0 ? size : without);
    }
    case ConversionItem::LineWidth: {
        const TManerDef* definition =
            object.source == ObjectType::Line ? LagraMan::GetDefinition(ObjectType::Line, object.code) : nullptr;
        return real(definition ? double(definition->Pen[0].Width) : 0);
    }
    case ConversionItem::Number:
        return QString::number(number_);
    case ConversionItem::Constant:
        return item.source;
    case ConversionItem::Outside:
        return field < fields.size() ? fields[field++] : item.source;
    default: {
        // All bytes together are the key that others find the object by: its blanks count.
        QString text = item.field == 0 ? found.text : found.text.trimmed();
        return item.type == 'F' ? text.replace(u',', u'.') : text;
    }
    }
}
