// Conditions and formulas are stored by the fields' words: the delivered catalogue must not change one.
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "tests/plan/runs/Ekbacken.h"

#include <QFile>

TEST_F(Ekbacken, TheDeliveredFieldCatalogueKeepsEveryFieldsWord) {
    const QString file = AktivaFaltFil(plan().project());
    const auto delivered = readFieldCatalogue(file);
    ASSERT_TRUE(delivered);
    EXPECT_EQ(std::count_if(delivered->begin(), delivered->end(), [](const auto& field) { return field.exported; }),
              60);
    const auto words = [&] {
        QStringList names, fields;
        LasFilterFalt(names, fields, plan());
        std::map<QString, QString> words;
        for (qsizetype i = 0; i < fields.size(); ++i)
            words[fields[i]] = names[i];
        return words;
    };
    const auto with = words();
    ASSERT_TRUE(QFile::remove(file));
    EXPECT_TRUE(words() == with);
}
