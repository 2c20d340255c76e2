#include "rivycmd/exchange/export/AttributeLines.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

AttributeLines::AttributeLines(const ExportJob& job, const AttributeDefinition& definition)
    : job_(job), conversion_(definition, job.output.conversion), keyLength_(definition.keyLength) {
    const auto& items = conversion_.items();
    const auto outside = std::find_if(items.begin(), items.end(),
                                      [](const ConversionItem& item) { return item.kind == ConversionItem::Outside; });
    if (outside != items.end())
        loadFile(outside->source, int(outside - items.begin()));
    for (int i = 0; i < int(items.size()); ++i)
        if (const ConversionItem& item = items[std::size_t(i)]; i != fileItem_)
            columns_.push_back({item.target, item.type, item.count, item.number, item.kind == ConversionItem::Name,
                                item.kind == ConversionItem::Number, item.kind == ConversionItem::Placement});
}

void AttributeLines::loadFile(const QString& name, int item) {
    const bool plain = Paths::folderOf(name).isEmpty();
    const QString path = plain ? Paths::join(ProjUtil::MapFolder(), name) : name;
    const Text::Lines file = Text::readLines(path);
    if (!file.ok)
        throw ExchangeError(QStringLiteral("Attribut fil saknas: ") + path);
    fileItem_ = item;
    fileLines_ = file.lines;
    conversion_.addOutside(item + 1, fileLines_);
    for (qsizetype i = fileLines_.size(); i-- > 0;) // the first line of a key counts
        if (const QByteArray line = Text::encode(fileLines_[i]); line.size() > keyLength_)
            byKey_.insert(line.left(keyLength_), i);
}

// Of the line that begins with the record's key; what follows it is one character and the fields.
QStringList AttributeLines::fileFields(const TAttriRec* record) const {
    const auto found = record ? byKey_.constFind(record->bytes().first(keyLength_).toByteArray()) : byKey_.cend();
    return found == byKey_.cend() ? QStringList() : fileLines_[*found].mid(keyLength_ + 1).split(u'\t');
}

void AttributeLines::fill(ExchangeObject& object, const TAttriRec* record) {
    object.attributes.clear();
    const QStringList fields = fileFields(record);
    qsizetype field = 0;
    for (int i = 0; i < int(conversion_.items().size()); ++i) {
        const ConversionItem& item = conversion_.items()[std::size_t(i)];
        if (i == fileItem_)
            continue;
        if (item.kind == ConversionItem::Outside && field < fields.size())
            object.attributes += fields[field++];
        else
            object.attributes += value(item, object, record);
    }
    ++number_;
}

QString AttributeLines::value(const ConversionItem& item, const ExchangeObject& object, const TAttriRec* record) const {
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
        return item.source;
    default: {
        QString text = conversion_.value(item, record);
        return item.type == 'F' ? text.replace(u',', u'.') : text;
    }
    }
}
