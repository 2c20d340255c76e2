#include "plan/mapedit/tools/ActionSteps.h"
#include "PassFixture.h"
#include "maplib/draw/ToolScript.h"
#include "maplib/geometry/ActionFile.h"
#include "maplib/store/SheetFile.h"

#include <QFileInfo>
#include <QTemporaryDir>

namespace {

class Actions : public PassTest {
protected:
    Actions() {
        sheetFile().setPath(folder.filePath("A0101.KAR"));
        file = ActionFile::pathOf(sheetFile().path());
        ActionFile::write(file, {{20, false, "Dinglande nod", "#RITLINJE", {10, 20}},
                                 {3, true, "Klar", "#RITLINJE", {30, 40}},
                                 {7, false, "Linjeslut", "#RITYT", {50, 60}}});
    }
    // The choices in the menu, one after the other; then the way out.
    QString step(const QString& script, std::deque<int> choices = {}) {
        ToolScript user(script);
        const auto tool = ActionSteps::step(user, [&](const QString&, const QStringList& lines) {
            if (choices.empty())
                return int(lines.size()) - 1;
            const int choice = choices.front();
            choices.pop_front();
            return choice;
        });
        anchor = user.band.anchor;
        return tool ? tool->word + u' ' + QString::number(tool->code) : QString();
    }
    int done() const {
        const auto records = ActionFile::read(file);
        return records ? int(std::count_if(records->begin(), records->end(), [](const auto& r) { return r.done; }))
                       : -1;
    }
    const QTemporaryDir folder;
    QString file;
    Node anchor;
};

TEST_F(Actions, whatIsMendedIsAskedForAndDone) {
    EXPECT_EQ(step("grön 0,0; vit 0,0; grön 0,0; blå 0,0"), "#RITYT 7"); // over the one that is done
    messages.answer(Answer::Yes);
    EXPECT_EQ(step("blå 0,0"), "#RITLINJE 20");
    EXPECT_EQ(done(), 2);
    messages.answer(Answer::Yes).answer(Answer::No);
    EXPECT_EQ(step("blå 0,0"), "");
    EXPECT_EQ(done(), 3);
    EXPECT_TRUE(messages.said().join('\n').contains("Slut")) << messages.said().join('\n').toStdString();
}

TEST_F(Actions, theMenuTakesRecordsAway) {
    messages.answer(Answer::Yes);
    step("röd 0,0", {1});
    EXPECT_EQ(ActionFile::read(file)->size(), 2u);
    messages.answer(Answer::Yes);
    step("röd 0,0", {2});
    EXPECT_FALSE(QFileInfo::exists(file));
    step("");
    EXPECT_TRUE(messages.last().contains("Åtgärdsfil saknas")) << messages.last().toStdString();
}

} // namespace
