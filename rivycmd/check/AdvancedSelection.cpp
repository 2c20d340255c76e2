#include "rivycmd/check/AdvancedSelection.h"

#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Text.h"
#include "rivycmd/check/FunctionTable.h"

#include <QRegularExpression>

namespace {

const QString split = QStringLiteral("DELA"), overlaps = QStringLiteral("RENSA_OVERLAPP"),
              recode = QStringLiteral("BYTAOBJEKT"), outlines = QStringLiteral("YTA_TILL_LINJE");
constexpr char letters[] = "PLYTS"; // by ObjectType
constexpr int longestName = 25;

class Reader {
public:
    Reader(const QString& function, CodeOrders& orders) : function_(function), orders_(orders) {}

    // False when a code line is wrong.
    bool line(const QString& text) {
        const qsizetype type = text.isEmpty() ? -1 : QByteArrayView(letters).indexOf(text[0].toLatin1());
        if (type < 0 || text.size() < 2 || !text[1].isDigit()) {
            head(text.section(u' ', 0, 0));
            return true;
        }
        return !applies_ || code(ObjectType(type), text);
    }

private:
    void head(const QString& names) {
        bool first = true;
        for (const QString& name : names.split(u'|')) {
            const bool onlyNot = name == QLatin1String("DELAEJ") || name == QLatin1String("RENSA_OVERLAPP_EJ");
            if (name == QLatin1String("TABORTALLA")) {
                for (auto& type : orders_.codes)
                    for (CodeOrders::Code& code : type)
                        code.target = -1;
                continue;
            }
            if (!onlyNot && !KontHant::IsFunctionName(name))
                return;
            if (first)
                applies_ = standsAside_ = first = false;
            if (name == function_)
                applies_ = orders_.named = true;
            else if (onlyNot && function_ == (name == QLatin1String("DELAEJ") ? split : overlaps))
                applies_ = standsAside_ = orders_.named = true;
        }
    }

    bool code(ObjectType type, const QString& text) {
        static const QRegularExpression form(QStringLiteral("^.(\\d{1,3}) +(.*)$"));
        const auto match = form.match(text + u' ');
        if (!match.hasMatch())
            return true;
        const int code = match.captured(1).toInt();
        if (!Codes::valid(type, code))
            return false;
        QString rest = match.captured(2).trimmed();
        CodeOrders::Code& order = orders_.of(type, code);
        const bool toLine = function_ == outlines && type == ObjectType::Area;
        if (toLine || function_ == recode) {
            static const QRegularExpression target(QStringLiteral("^(?:(-)\\s*\\d{0,3}|(\\d{1,3}))(?: |$)"));
            const auto found = target.match(rest);
            order.target = found.captured(1).isEmpty() ? found.captured(2).toInt() : -1;
            if (!found.hasMatch() ||
                (order.target >= 0 && !Codes::valid(toLine ? ObjectType::Line : type, order.target)))
                return false;
            rest = rest.mid(found.capturedLength()).trimmed();
        }
        const QString name = rest.section(u' ', 0, 0);
        if (TManerDef* definition = LagraMan::Set()->find(type, code);
            definition && !name.isEmpty() && !name.startsWith(u';'))
            definition->Name = name.left(longestName);
        RivData::map().selection.codes[std::size_t(type)][std::size_t(code)] = true;
        RivData::map().selection.types[std::size_t(type)] = true;
        if (type == ObjectType::Line && standsAside_)
            order.takesPart = false;
        if (type == ObjectType::Line || type == ObjectType::Area)
            order.order = next_[std::size_t(type)]++;
        return true;
    }

    QString function_;
    CodeOrders& orders_;
    bool applies_ = false, standsAside_ = false;
    std::array<int, Codes::types> next_{};
};

} // namespace

bool KontHant::ReadAdvancedSelection(const QString& spec, const QString& function, CodeOrders& orders) {
    orders = {};
    if (function == outlines)
        for (CodeOrders::Code& code : orders.codes[std::size_t(ObjectType::Area)])
            code.target = -1;
    RivData::map().selection.setAll(false);
    const Text::Lines file = CmdPUtil::ReadSettings(ProjUtil::SettingsFilePath(QStringLiteral("Sa"), spec));
    Reader reader(function, orders);
    for (const QString& line : file.lines) {
        const QString text = Text::upper(line).replace(u'\t', u' ');
        if (text.trimmed() == QLatin1String("SLUT"))
            break;
        if (!reader.line(text))
            return false;
    }
    if (!file.ok)
        RivData::SelectAll();
    return file.ok;
}
