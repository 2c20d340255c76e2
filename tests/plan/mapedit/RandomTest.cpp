// All tools, used by somebody who has no idea of them. What they have done is taken back whole (see PassFixture.h).
#include "PassFixture.h"

#include "plan/mapedit/tools/Passes.h"

#include <random>

namespace {

class AnyTool : public PassTest {};

TEST_F(AnyTool, takesWhateverComesAndIsTakenBack) {
    const char* map = "linje 5 0,0 100,0 200,0 300,0\nlinje 6 150,-50 150,350\nlinje 5 300,0 300,300 0,300\n"
                      "yta 7 0,0 300,0 300,300 0,300 0,0 attribut \"A\" ankare 150,100\n"
                      "yta 8 300,0 600,0 600,300 300,300 300,0 attribut \"B\" ankare 450,100\npunkt 9 100,100\n";
    const QStringList kinds{"punkter", "linjer", "ytor", "texter", "symboler"};
    const QStringList inputs{"vit", "vit", "vit", "röd", "grön", "grön", "blå", "blå", "gul", "radera", "pek"};
    std::vector<Pass> passes = Passes::all();
    std::erase_if(passes, [](const Pass& pass) { return pass.function == Passes::codeAreas; }); // needs definitions
    std::mt19937 random(30);
    const auto any = [&](qsizetype below) { return qsizetype(random() % quint32(below)); };
    const auto place = [&] { return QStringLiteral(" %1,%2").arg(50 * any(13)).arg(50 * any(7) + any(3)); };
    for (int round = 0; round < 400; ++round) {
        QStringList steps;
        for (int i = 0; i < 30; ++i) {
            if (i % 6 == 0) {
                const Pass& pass = passes[size_t(any(qsizetype(passes.size())))];
                steps += QStringLiteral("kör %1 %2 %3").arg(kinds[int(pass.kind)]).arg(pass.function).arg(5 + any(5));
            }
            if (any(12) == 0)
                steps += any(2) ? QStringLiteral("svar ja") : QStringLiteral("svar 7");
            if (any(20) == 0)
                steps += QStringLiteral("ord #RITALLT");
            steps += inputs[any(inputs.size())] + place();
        }
        const QString script = steps.join(u';');
        SCOPED_TRACE(script.toStdString());
        ASSERT_NO_THROW(after(map, script));
        if (HasFailure())
            break;
    }
}

} // namespace
