#include "platform/report/Selection.h"

#include "platform/base/Numbers.h"

#include <QRegularExpression>
#include <vector>

namespace {

template <class T> bool holds(const QString& op, const T& a, const T& b) {
    return op == u"="    ? a == b
           : op == u"<>" ? a != b
           : op == u"<"  ? a < b
           : op == u">"  ? a > b
           : op == u"<=" ? a <= b
                         : a >= b;
}

using Term = std::function<bool()>;

} // namespace

std::optional<Term>
compileSelection(const QString& condition,
                 const std::function<std::optional<SelectedField>(const QString& table, const QString& field)>& find) {
    static const QRegularExpression term(
        QStringLiteral("\\G\\s*\\{(\\w+)\\.(\\w+)\\}\\s*(?:in\\s+(-?[\\d.]+)\\s+to\\s+(-?[\\d.]+)|"
                       "(=|<>|<=|>=|<|>)\\s*(?:\"([^\"]*)\"|(-?[\\d.]+)))\\s*(and\\b|$)"),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    std::vector<Term> terms;
    bool more = !condition.trimmed().isEmpty();
    for (qsizetype at = 0; more;) {
        const QRegularExpressionMatch match = term.match(condition, at);
        const auto field = match.hasMatch() ? find(match.captured(1), match.captured(2)) : std::nullopt;
        if (!field)
            return {};
        if (const QString op = match.captured(5); op.isEmpty()) {
            const double least = Numbers::parseOr(match.captured(3), 0),
                         greatest = Numbers::parseOr(match.captured(4), 0);
            terms.push_back([number = field->number, least, greatest] {
                const double value = number();
                return value >= least && value <= greatest;
            });
        } else if (match.hasCaptured(6)) {
            terms.push_back([text = field->text, op, with = match.captured(6)] { return holds(op, text(), with); });
        } else {
            const double with = Numbers::parseOr(match.captured(7), 0);
            terms.push_back([number = field->number, op, with] { return holds(op, number(), with); });
        }
        at = match.capturedEnd();
        more = !match.captured(8).isEmpty();
    }
    return [terms = std::move(terms)] {
        for (const Term& each : terms)
            if (!each())
                return false;
        return true;
    };
}
