// Conditions that choose stands:
//
//     (Areal > 5) OCH ((Ålder < 40) ELLER (MARK))        INTE (Huvudträdslag = "Tall")        (URVAL="Gallring")
//
// Words are the names of the field catalogue, in any case, and "historik_" before a field of the stand's history: then
// one row of it that passes is enough. OCH, ELLER and INTE are the same as AND, OR and NOT. Texts stand between double
// quotes, codes too ("Tall"); a number without quotes stands for the code itself. MARK are the stands in the list that
// belongs to the selection, URVAL another selection of the property, stored in a file.
#pragma once

#include "common/StandKey.h"
#include "plan/data/property/PlanSession.h"
#include "platform/registers/RegisterWalk.h"

#include <QHash>
#include <QSet>
#include <memory>
#include <vector>

// One comparison.
struct TVillkor {
    enum Operator { Less, LessEqual, Equal, NotEqual, Greater, GreaterEqual, Itself }; // Itself: a logical field alone
    const Field* field = nullptr;
    bool history = false;
    Operator test = Itself;
    QVariant value;        // as the field's own values are; nothing for Itself
    bool codeText = false; // the text of the field's code is compared, not what is stored
};

// One compiled condition. Its tokens: ( ) groups, A and, O or, N not, V the next of `conditions`, M marked, U the next
// stored selection.
struct TUrval {
    QByteArray tokens;
    std::vector<TVillkor> conditions;
    QSet<StandKey> marked;
    QString name;     // of a stored selection
    QString unquoted; // text that stands without quotes where a code belongs, and so for the code 0
};

struct SelectionFault {
    QString text;   // for people; empty when there is no condition at all
    int place = -1; // index of the character in the condition; -1: none, or in a stored selection
};

// What conditions may name.
struct SelectionField {
    QString name;
    Field* field;
    bool history;
};
std::vector<SelectionField> selectionFields(TDataModule1& plan);
// A whole-number field whose codes have texts: compared by text when the value is quoted.
bool isCodeField(const Field& field, TDataModule1& plan);

// Compiles one condition. The stored selections that it names are added to `stored`; without such a list none may be
// named. Throws SelectionFault.
TUrval KompileraUrval(const QString& text, const std::vector<SelectionField>& fields, QStringList* stored,
                      TDataModule1& plan);

void followKeys(QSet<StandKey>& stands, const QHash<StandKey, StandKey>& newKeys); // TDataModule1::keysChanged()

// A condition with the stored selections that it names. It never changes: a window edits a text and compiles it anew,
// and the selection that is in use stays what it was. Marked stands stay marked when they get other keys.
class Selection {
public:
    // Null when there is a fault.
    static std::shared_ptr<const Selection> TolkaUrval(const QString& text, const QStringList& marked,
                                                       TDataModule1& plan, SelectionFault* fault = nullptr);
    // From a selection file of the property, by its plain name.
    static std::shared_ptr<const Selection> fromFile(const QString& name, TDataModule1& plan,
                                                     SelectionFault* fault = nullptr);

    // For a record of the stand register; use it as a table's filter or beside a RegisterWalk.
    bool ExekveraUrval(QByteArrayView stand) const { return accepts(0, stand); }

private:
    explicit Selection(TDataModule1& plan);
    bool accepts(size_t number, QByteArrayView stand) const;
    bool GetVillkor(const TVillkor& condition, QByteArrayView stand) const;
    TDataModule1& plan_;
    std::vector<TUrval> parts_; // the condition itself, then the stored ones
    // Stands with a row of history that meets the condition, as long as nobody writes to the history.
    struct Remembered {
        QSet<StandKey> stands;
        quint64 state = 0; // of the register then; 0: not read
    };
    const QSet<StandKey>& withHistory(const TVillkor& condition) const;
    mutable QHash<const TVillkor*, Remembered> history_;
    QObject connected_;
};
