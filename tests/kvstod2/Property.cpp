#include "tests/kvstod2/Property.h"

#include "common/CodeRegisters.h"
#include "common/RegisterText.h"
#include "tests/support/TestSupport.h"

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <gtest/gtest.h>

#include <cstring>

Avd emptyStand() {
    Avd stand;
    memcpy(static_cast<void*>(&stand), Avd::definition().emptyRecord().constData(), sizeof stand);
    return stand;
}

Property::Property() : home_(TestSupport::scratchHome()) {
    const QDir sources(TestSupport::sourceFolder() + QStringLiteral("/install"));
    QDir().mkpath(folder());
    QString error;
    if (!CodeRegisters::build(sources.filePath(QStringLiteral("registers")), registers(), &error))
        ADD_FAILURE() << error.toStdString();
    for (int number = 0; number < CodeRegisters::count; ++number) {
        const QString path = registers() + '/' + CodeRegisters::fileName(number) + ".btr";
        EXPECT_TRUE(tables.load(CodeRegister(number), path, &error)) << error.toStdString();
    }

    memset(static_cast<void*>(&fast), 0, sizeof fast);
    fast.FASTID.set(u"1");
    fast.YEAR = 2024;
    fast.LANKOD = 6;
    fast.DIAMTYP = fast.HOJDTYP = 1;

    // Target classes are texts in the table and places in a list in the register.
    QFile file(sources.filePath(QStringLiteral("sample/stands.csv")));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    QByteArray text = file.readAll();
    const char* const classes[] = {",PG,", ",PF,", ",NS,", ",NO,"};
    for (int i = 0; i < 4; ++i)
        text.replace(classes[i], ',' + QByteArray::number(i + 1) + ',');
    QBuffer table(&text);
    table.open(QIODevice::ReadOnly);
    Register reg;
    const QString path = home_->filePath(QStringLiteral("stands.btr"));
    EXPECT_EQ(Register::create(path, Avd::definition(), true), RegisterStatus::Ok);
    EXPECT_EQ(reg.open(path, Avd::definition()), RegisterStatus::Ok);
    EXPECT_TRUE(RegisterText::read(reg, table, &error)) << error.toStdString();
    for (RegisterStatus status = reg.first(); status == RegisterStatus::Ok; status = reg.next()) {
        Avd stand = reg.row<Avd>();
        for (int i = 0; i < 3; ++i)
            stand.PROCD[i] =
                stand.HAPROC[i] ? stand.AREAL * stand.AREALAVDRAGHAPROC[i] / 100 : stand.AREALAVDRAGHAPROC[i];
        stands.push_back(stand);
    }
}

Avd& Property::stand(const char* parcel, const char* number, int layer) {
    for (Avd& stand : stands)
        if (stand.SKIFTE.text().trimmed() == QLatin1String(parcel) &&
            stand.AVDNR.text().trimmed() == QLatin1String(number) && stand.AVDSKIKT.number() == layer)
            return stand;
    throw std::runtime_error("no such stand");
}

void Property::store() const {
    Register reg;
    const QString path = folder() + QStringLiteral("/AV22024.btr");
    EXPECT_EQ(Register::create(path, Avd::definition(), true), RegisterStatus::Ok);
    EXPECT_EQ(reg.open(path, Avd::definition()), RegisterStatus::Ok);
    RegisterTransaction transaction(reg);
    for (const Avd& stand : stands)
        EXPECT_EQ(reg.insert({reinterpret_cast<const char*>(&stand), sizeof stand}), RegisterStatus::Ok);
    EXPECT_EQ(transaction.commit(), RegisterStatus::Ok);
}
