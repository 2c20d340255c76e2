#include "rivycmd/exchange/export/AttributeLines.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace {

// What a column holds; LagraKod gives the numbers by the words of a conversion line.
enum Kind {
    CodeName = 0,
    SecondName = 1,
    Code = 2,
    East = 5,
    North = 6,
    AlternativeEast = 7,
    AlternativeNorth = 8,
    ShownText = 9,
    RegisterText = 10,
    Alignment = 11,
    Angle = 12,
    Size = 13,
    LineWidth = 14,
    Number = 15,
    Constant = 16,
    FileField = 17
};

} // namespace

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
        if (item->kind == FileField)
            loadFile(item->source, i);
    }
    for (int i = 0;; ++i) {
        const auto item = LagraKod::GetConversionData(i);
        if (!item)
            break;
        if (i != fileItem_)
            columns_.push_back({item->target, item->type, item->count, item->number, item->kind == CodeName});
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
    case CodeName: // the format's own name of the code
        return {};
    case SecondName:
        return object.second;
    case Code:
        return (item.type == 'S' ? QString(object.letterOfCode()) : QString()) + QString::number(object.code);
    case East:
        return real(object.label.x);
    case North:
        return real(object.label.y);
    case AlternativeEast:
        return alternative(true);
    case AlternativeNorth:
        return alternative(false);
    case ShownText:
        return object.text;
    case RegisterText:
        return object.group;
    case Alignment:
        return QString::number(object.alignment);
    case Angle:
        return real(job_.angleOf(object));
    case Size: {
        constexpr double without = 20;
        if (object.isTextLike())
            return real(job_.ground(object.height));
        const double size = object.source == ObjectType::Point ? job_.names.extra(object.code).size : 0;
        return real(size > 0 ? size : without);
    }
    case LineWidth: {
        const TManerDef* definition =
            object.source == ObjectType::Line ? LagraMan::GetDefinition(ObjectType::Line, object.code) : nullptr;
        return real(definition ? double(definition->Pen[0].Width) : 0);
    }
    case Number:
        return QString::number(number_);
    case Constant:
        return item.source;
    case FileField:
        return field < fields.size() ? fields[field++] : item.source;
    default: {
        // A text may be the key that others find the object by: its blanks count.
        QString text = item.type == 'S' ? found.text : found.text.trimmed();
        return item.type == 'F' ? text.replace(u',', u'.') : text;
    }
    }
}
