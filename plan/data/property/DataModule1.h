// The registers of one open property and plan year. Every stand window has a module of its own (PlanSession.h), and
// whoever works on a property is given it.
//
// Fields know how they are shown: a code as its text, with the pick list that choicesOf() gives to combos, filters and
// exports alike. Numbers without a text are shown as numbers, so a missing code register hinders nobody.
#pragma once

#include "common/CodeRegisters.h"
#include "common/Project.h"
#include "common/StandKey.h"
#include "plan/data/property/CalculationBasis.h"
#include "plan/data/property/CodeList.h"
#include "platform/registers/Table.h"

#include <QHash>
#include <array>
#include <functional>
#include <memory>

class BudgetItems;

class TDataModule1 : public QObject {
    Q_OBJECT
public:
    explicit TDataModule1(QObject* parent = nullptr);
    ~TDataModule1() override;

    // The property's registers. All fields exist before they are open.
    Table TableAVD;     // stands of the plan year
    Table TableFAST;    // on the row of the plan year
    Table TableTLG;     // free texts (FreeTexts.h)
    Table TableHIS;     // history
    Table TableHIS2;    // a second view of it, for conditions and exports
    Table TableASSETS;  // values outside the forest
    Table TableBPOSTER; // budget items: BPOSTER2.DBF, with the fields of ASSETS
    // The code registers that the property uses, its own copies included. One that cannot be opened stays closed.
    Table TableBONITET, TableCUT, TableTREE, TableDESCRIPT, TableCOUNTY, TableLANDUSE, TableSORTI, TableRESURS,
        TableBIOTOP;
    Table& codeTable(CodeRegister number);

    // Opens everything. False after one message that names register, file and definition; then all is closed and
    // nothing was written. A missing code register is only told of. An empty stand register gets its first stand.
    bool OppnaAllaReg(const QString& projectFolder, const QString& property, const QString& year);
    // The code registers alone: those of a property, or the program's for windows that need none.
    void OppnaKodregister(const TActProjPara& project = {});
    void StangAllaReg();
    bool isOpen() const { return TableAVD.isOpen(); }
    const TActProjPara& project() const { return project_; } // what is open
    void publish() const; // other programs find this property's registers from now on
    // Shows what other programs have stored, unless something is being written here. True: there was any.
    bool catchUp();
    // Another program may have given stands new numbers: keysChanged() tells of it. Before something is done to stands
    // that were chosen a while ago.
    void followNumbers();
    void countOwnNumbers() { ++numbers_; } // one more change of NumberHistory, which is told of here already

    // What stands are calculated from now. Take one for a run: it asks whether any register has changed.
    CalculationBasis basis();

    qint64 AvdAntal() { return isOpen() ? TableAVD.recordCount() : 0; }
    // The selection is TableAVD's filter: setFilter(accepts), setFiltered(true).

    // Every post of a stand sets SENASTDATUM to today. False: the next post does not, and makes this true again.
    bool stampNextPost = true;

    // IDTYP, REGION, FASTID, UPPDRAG, TRAKT and KOD that new stands get where the current one has none.
    const StandKey& defaultKey() const { return defaultKey_; }
    // Of the current stand, as the register has it now: another program may have renumbered it since it was shown.
    StandKey currentKey() const;
    QByteArray newStand() const; // a stand's record with what a new one begins with, still without its number
    QString PropertyKeyHead() const { return defaultKey_.propertyHead(); } // 32 characters

    // ---- codes and their texts ----
    // Code fields of the description and measure registers for the property's code system (KODSYSTEM).
    QString KdosystemBeskFieldname() const { return descriptionCode_; }
    QString KdosystemCutFieldname() const { return measureCode_; }
    void SattKodsystem(); // after KODSYSTEM or a code register has changed: all pick lists anew
    // The pick list of a coded field of any register of this module; null when the field has none.
    const Choices* choicesOf(const Field& field) const { return coded_.choicesOf(field); }

Q_SIGNALS:
    void opened();
    void closed();
    void choicesChanged(); // pick lists were rebuilt
    // Stands have other keys now, found by their old ones: whoever keeps keys outside the registers follows.
    // `elsewhere`: another program has changed them, and the files that keep keys. What it has deleted has an empty
    // one.
    void keysChanged(const QHash<StandKey, StandKey>& newKeys, bool elsewhere = false);

private:
    void defineFields();
    void beforePostOfStand();
    void rememberDefaults();
    std::shared_ptr<const HelpRegisters::Tables> codes();

    TActProjPara project_;
    StandKey defaultKey_;
    int numbers_ = 0; // changes of NumberHistory that are known here
    QString descriptionCode_, measureCode_;
    std::unique_ptr<BudgetItems> budgetItems_;
    CodedFields coded_;
    using CodeState = std::pair<QString, quint64>; // a code register's path and change count when it was read
    std::array<CodeState, CodeRegisters::count> codeStates_;
    std::shared_ptr<const HelpRegisters::Tables> codes_;
};
