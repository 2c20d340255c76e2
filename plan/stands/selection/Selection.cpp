#include "plan/stands/selection/Selection.h"
#include "common/records/Avd.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "plan/stands/selection/ConditionText.h"
#include "plan/stands/selection/SelectionFile.h"
#include "platform/base/Dates.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <array>

namespace {

constexpr int maxConditions = 99, maxStored = 9, maxLevels = 10;

bool isWordCharacter(QChar c) {
    return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') || c == u'_' ||
           QStringView(u"ÄÅÖäåö").contains(c);
}

QString TypNamn(const Field& field, bool code) {
    if (code || field.definition().isText())
        return QStringLiteral("textfält");
    switch (field.type()) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        return QStringLiteral("heltal");
    case FieldType::Boolean:
        return QStringLiteral("logiskt värde");
    case FieldType::Float:
    case FieldType::Currency:
        return QStringLiteral("flyttal");
    case FieldType::Date:
        return QStringLiteral("datum (ååååmmdd)");
    default:
        return QStringLiteral("Internt fel - Kontakta oss och uppge kod: 12A2-%1-%2")
            .arg(int(field.type()))
            .arg(field.name());
    }
}

class Compiler {
public:
    Compiler(const QString& text, const std::vector<SelectionField>& fields, QStringList* stored, TDataModule1& plan)
        : text_(text), fields_(fields), stored_(stored), plan_(plan) {}

    TUrval compile() {
        while (at_ < text_.size()) {
            const qsizetype from = at_;
            while (at_ < text_.size() && isWordCharacter(text_[at_]))
                ++at_;
            if (at_ > from)
                word(text_.sliced(from, at_ - from), from);
            else
                parenthesis(text_[at_++], from);
        }
        if (result_.tokens.isEmpty())
            fail({}, -1);
        if (depth_ > 0)
            fail(QStringLiteral("\")\" saknas"), opened_[size_t(depth_ - 1)]);
        return std::move(result_);
    }

private:
    [[noreturn]] static void fail(const QString& text, qsizetype place) { throw SelectionFault{text, int(place)}; }

    void parenthesis(QChar c, qsizetype place) {
        if (c == u'(') {
            operandBegins(place);
            add('(');
            if (depth_ + 1 == maxLevels)
                fail(QStringLiteral("För många \"(\""), place);
            opened_[size_t(depth_)] = place;
            joinedBy_[size_t(++depth_)] = 0;
        } else if (c == u')') {
            if (--depth_ < 0)
                fail(QStringLiteral("För många \")\""), place);
            add(')');
        }
    }

    void word(const QString& word, qsizetype place) {
        const QString name = Text::upper(word);
        if (name == QLatin1String("OCH") || name == QLatin1String("AND"))
            join('A', place);
        else if (name == QLatin1String("ELLER") || name == QLatin1String("OR"))
            join('O', place);
        else if (name == QLatin1String("INTE") || name == QLatin1String("NOT"))
            operandBegins(place), add('N');
        else if (name == QLatin1String("MARK"))
            operandBegins(place), add('M');
        else if (name == QLatin1String("URVAL"))
            operandBegins(place), add('U'), stored(place);
        else
            operandBegins(place), add('V'), condition(word, place);
    }

    void add(char token) { result_.tokens += token; }
    // Two operands need a word between them.
    void operandBegins(qsizetype place) const {
        if (!result_.tokens.isEmpty() && QByteArrayView(")VMU").contains(result_.tokens.back()))
            fail(QStringLiteral("OCH/ELLER saknas"), place);
    }
    void join(char by, qsizetype place) {
        char& level = joinedBy_[size_t(depth_)];
        if (level && level != by)
            fail(QStringLiteral("Paranteser saknas"), place);
        level = by;
        add(by);
    }
    void skipBlanks() {
        while (at_ < text_.size() && text_[at_].isSpace())
            ++at_;
    }
    bool take(QStringView expected) {
        if (!QStringView(text_).sliced(at_).startsWith(expected))
            return false;
        at_ += expected.size();
        return true;
    }
    QString quoted() { // after the first quote
        const qsizetype end = text_.indexOf(u'"', at_);
        const QString value = text_.sliced(at_, (end < 0 ? text_.size() : end) - at_);
        at_ = end < 0 ? text_.size() : end + 1;
        return value;
    }

    void stored(qsizetype place) {
        skipBlanks();
        take(u"=");
        skipBlanks();
        const QString name = take(u"\"") ? quoted() : QString();
        if (name.isEmpty())
            fail(QStringLiteral("Lagrad urval saknas"), place);
        if (!stored_)
            fail(QStringLiteral("Lagrade urval i flera steg"), place);
        if (stored_->size() == maxStored)
            fail(QStringLiteral("För många lagrade urval"), place);
        *stored_ << name;
    }

    void condition(const QString& word, qsizetype place) {
        TVillkor condition;
        skipBlanks();
        constexpr std::pair<QStringView, TVillkor::Operator> written[] = {
            {u"<=", TVillkor::LessEqual},    {u"<>", TVillkor::NotEqual}, {u"<", TVillkor::Less},
            {u">=", TVillkor::GreaterEqual}, {u">", TVillkor::Greater},   {u"=", TVillkor::Equal}};
        for (const auto& [sign, test] : written)
            if (take(sign)) {
                condition.test = test;
                break;
            }
        QString value;
        bool isQuoted = false;
        qsizetype valuePlace = place;
        if (condition.test != TVillkor::Itself) {
            skipBlanks();
            if (at_ == text_.size())
                fail(QStringLiteral("Villkorsfel 0"), at_);
            valuePlace = at_;
            isQuoted = take(u"\"");
            if (isQuoted) {
                value = quoted();
            } else {
                const qsizetype end = text_.indexOf(u')', at_);
                value = text_.sliced(at_, (end < 0 ? text_.size() : end) - at_).trimmed();
                at_ = end < 0 ? text_.size() : end;
            }
        }
        auto known = std::find_if(fields_.begin(), fields_.end(),
                                  [&](const SelectionField& field) { return Text::sameText(field.name, word); });
        // Older selections have "Uttag1_UTGV1", from when several fields were called "Uttag 1".
        if (known == fields_.end())
            known = std::find_if(fields_.begin(), fields_.end(), [&](const SelectionField& field) {
                return !field.history && word.endsWith(u'_' + field.field->name());
            });
        if (known == fields_.end())
            fail(QStringLiteral("Odeklarerad variabel"), place);
        condition.field = known->field;
        condition.history = known->history;
        TolkaVillkor(condition, value, isQuoted, place, valuePlace);
        if (result_.conditions.size() == maxConditions)
            fail(QStringLiteral("Max %1 villkor").arg(maxConditions), place);
        result_.conditions.push_back(condition);
    }

    void TolkaVillkor(TVillkor& condition, const QString& value, bool isQuoted, qsizetype place, qsizetype valuePlace) {
        const Field& field = *condition.field;
        const FieldDefinition& definition = field.definition();
        const bool code = isCodeField(field, plan_);
        const auto wrong = [&](const char* what, qsizetype at) {
            fail(QStringLiteral("Villkorsfel (%1 utan ett %2)").arg(QString::fromUtf8(what), TypNamn(field, code)), at);
        };
        if (condition.test == TVillkor::Itself) {
            if (field.type() != FieldType::Boolean)
                wrong("fältet är inte logiskt", place);
            return;
        }
        if (field.type() == FieldType::Boolean)
            fail(QStringLiteral("Villkorsfel (fältet är logiskt)"), place);
        if (field.type() == FieldType::Date) {
            const QDate date = Dates::parse(value);
            if (!date.isValid())
                fail(QStringLiteral("Datumfel"), valuePlace);
            condition.value = date;
        } else if (code || definition.isText()) {
            if (isQuoted && code && (!definition.isText() || hasText(field, value))) {
                condition.value = value;
                condition.codeText = true;
            } else if (isQuoted) {
                condition.value = definition.rightAdjusted ? Text::rightAdjust(definition.size, value) : value;
            } else if (code) {
                if (joinsConditions(value))
                    wrong("fältet är inte ett tal", valuePlace);
                condition.value = Numbers::parseIntOr(value, 0);
                if (!Numbers::parseInt(value))
                    result_.unquoted = value;
            } else {
                wrong("är inte text", valuePlace);
            }
        } else {
            if (value.isEmpty())
                fail(QStringLiteral("Villkorsfel (värde saknas)"), valuePlace);
            const std::optional<double> number = isQuoted ? std::nullopt : Numbers::parse(value);
            if (!number)
                wrong("fältet är inte ett tal", valuePlace);
            // As exact as the field itself, so that 3,2 equals a stored 3,2.
            if (field.type() != FieldType::Float && field.type() != FieldType::Currency)
                condition.value = Numbers::roundHalfEven(*number);
            else
                condition.value = definition.size == 4 ? double(float(*number)) : *number;
        }
    }
    bool hasText(const Field& field, const QString& text) const {
        const Choices& choices = *plan_.choicesOf(field);
        return std::any_of(choices.begin(), choices.end(), [&](const Choice& choice) { return choice.text == text; });
    }

    const QString text_;
    const std::vector<SelectionField>& fields_;
    QStringList* stored_;
    TDataModule1& plan_;
    TUrval result_;
    qsizetype at_ = 0;
    int depth_ = 0;
    std::array<char, maxLevels> joinedBy_{};    // each level's operator, 0 as long as it has none
    std::array<qsizetype, maxLevels> opened_{}; // where each level's parenthesis is
};

template <class T> bool holds(TVillkor::Operator test, const T& a, const T& b) {
    switch (test) {
    case TVillkor::Less:
        return a < b;
    case TVillkor::LessEqual:
        return !(b < a);
    case TVillkor::Equal:
        return a == b;
    case TVillkor::NotEqual:
        return !(a == b);
    case TVillkor::Greater:
        return b < a;
    case TVillkor::GreaterEqual:
        return !(a < b);
    default:
        return false;
    }
}

bool JamforVillkor(const TVillkor& condition, QByteArrayView record) {
    const Field& field = *condition.field;
    switch (condition.value.typeId()) {
    case QMetaType::QString:
        return holds(condition.test, condition.codeText ? field.displayText(record) : field.value(record).toString(),
                     condition.value.toString());
    case QMetaType::QDate:
        return holds(condition.test, field.value(record).toDate(), condition.value.toDate());
    case QMetaType::UnknownType:
        return field.value(record).toBool();
    default:
        return holds(condition.test,
                     field.isCalculated() ? field.value(record).toDouble() : field.definition().number(record),
                     condition.value.toDouble());
    }
}

} // namespace

bool isCodeField(const Field& field, TDataModule1& plan) {
    const Choices* choices = plan.choicesOf(field);
    return choices && !choices->empty() && choices->back().code.typeId() != QMetaType::QString;
}

std::vector<SelectionField> selectionFields(TDataModule1& plan) {
    QStringList names, fields;
    LasFilterFalt(names, fields, plan);
    std::vector<SelectionField> all;
    for (qsizetype i = 0; i < names.size(); ++i)
        all.push_back({names[i], plan.TableAVD.findField(fields[i]), false});
    for (const auto& field : plan.TableHIS2.fields())
        if (field->index() >= StandKey::PartCount && field->isVisible())
            all.push_back({QStringLiteral("historik_") + asWord(field->displayLabel()), field.get(), true});
    return all;
}

TUrval KompileraUrval(const QString& text, const std::vector<SelectionField>& fields, QStringList* stored,
                      TDataModule1& plan) {
    return Compiler(text, fields, stored, plan).compile();
}

void followKeys(QSet<StandKey>& stands, const QHash<StandKey, StandKey>& newKeys) {
    QSet<StandKey> renamed;
    for (const StandKey& key : std::as_const(stands))
        if (const StandKey now = newKeys.value(key, key); now != StandKey()) // else it was deleted
            renamed.insert(now);
    stands = renamed;
}

Selection::Selection(TDataModule1& plan) : plan_(plan) {
    QObject::connect(&plan, &TDataModule1::keysChanged, &connected_, [this](const QHash<StandKey, StandKey>& newKeys) {
        for (TUrval& part : parts_)
            followKeys(part.marked, newKeys);
        history_.clear(); // another file may lie there now
    });
}

std::shared_ptr<const Selection> Selection::TolkaUrval(const QString& text, const QStringList& marked,
                                                       TDataModule1& plan, SelectionFault* fault) {
    const std::shared_ptr<Selection> made(new Selection(plan));
    const std::vector<SelectionField> fields = selectionFields(plan);
    const auto setMarked = [](TUrval& part, const QStringList& keys) {
        for (const QString& key : keys)
            part.marked.insert(StandKey(key));
    };
    QString storedName;
    try {
        QStringList stored;
        made->parts_.push_back(KompileraUrval(text, fields, &stored, plan));
        setMarked(made->parts_.back(), marked);
        for (const QString& name : stored) {
            storedName = name;
            QString error = QStringLiteral("\"%1\" är inget namn på ett urval").arg(name);
            const QString path = urvalsSokvag(name, plan);
            const std::optional<Urvalsfil> file = path.isEmpty() ? std::nullopt : LasUrvalsfil(path, &error);
            if (!file)
                throw SelectionFault{error};
            made->parts_.push_back(KompileraUrval(file->villkor, fields, nullptr, plan));
            made->parts_.back().name = name;
            setMarked(made->parts_.back(), file->markerade);
        }
        return made;
    } catch (SelectionFault found) {
        if (!storedName.isEmpty()) {
            found.place = -1;
            found.text = found.text.isEmpty() ? QStringLiteral("Urvalet \"%1\" har inget villkor").arg(storedName)
                                              : QStringLiteral("%1 (urvalet \"%2\")").arg(found.text, storedName);
        }
        if (fault)
            *fault = found;
        return nullptr;
    }
}

std::shared_ptr<const Selection> Selection::fromFile(const QString& name, TDataModule1& plan, SelectionFault* fault) {
    QString error = QStringLiteral("\"%1\" är inget namn på ett urval").arg(name);
    const QString path = urvalsSokvag(name, plan);
    if (const std::optional<Urvalsfil> file = path.isEmpty() ? std::nullopt : LasUrvalsfil(path, &error))
        return TolkaUrval(file->villkor, file->markerade, plan, fault);
    if (fault)
        *fault = {error};
    return nullptr;
}

bool Selection::accepts(size_t number, QByteArrayView stand) const {
    struct Level {
        bool value = false, fresh = true, negate = false, all = false;
        void take(bool operand) {
            operand ^= negate;
            value = fresh ? operand : all ? value && operand : value || operand;
            fresh = false;
        }
    };
    std::array<Level, maxLevels> levels{};
    size_t level = 0, condition = 0, stored = 1;
    const TUrval& part = parts_[number];
    for (const char token : part.tokens) {
        Level& here = levels[level];
        switch (token) {
        case '(':
            levels[++level] = Level();
            break;
        case ')': // an empty pair says nothing
            --level;
            if (!here.fresh)
                levels[level].take(here.value);
            break;
        case 'A':
        case 'O':
            here.all = token == 'A';
            here.negate = false;
            break;
        case 'N':
            here.negate = true;
            break;
        case 'V':
            here.take(GetVillkor(part.conditions[condition++], stand));
            break;
        case 'M':
            here.take(part.marked.contains(StandKey::ofRecord(stand)));
            break;
        case 'U':
            here.take(accepts(stored++, stand));
            break;
        }
    }
    return levels[0].value;
}

bool Selection::GetVillkor(const TVillkor& condition, QByteArrayView stand) const {
    if (!condition.history)
        return JamforVillkor(condition, stand);
    return withHistory(condition).contains(StandKey::ofRecord(stand));
}

const QSet<StandKey>& Selection::withHistory(const TVillkor& condition) const {
    Remembered& known = history_[&condition];
    const quint64 state = plan_.TableHIS2.isOpen() ? plan_.TableHIS2.cursor().changeCount() : 0;
    if (known.state != state || state == 0) {
        Remembered now{{}, state};
        for (RegisterWalk walk(plan_.TableHIS2); walk.next();)
            if (JamforVillkor(condition, walk.record()))
                now.stands.insert(StandKey::ofRecord(walk.record()));
        known = std::move(now);
    }
    return known.stands;
}
