// Settings files of a copied installation, and their editors worked in as a person would.
#pragma once

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/window/CmdGrund.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

class SettingsEditor : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(ProjUtil::LoadStartSettings(home_->filePath(QStringLiteral("RIVYSTAR.INI"))));
        ASSERT_TRUE(DefFiler::LoadProject(home_->path()));
        ASSERT_EQ(DefFiler::LoadActiveMap(), DefFiler::Lack::Nothing);
    }
    QString path(const QString& name) const { return home_->filePath(QStringLiteral("RITVY.UBE/") + name); }
    QStringList file(const QString& name) const { return CmdPUtil::ReadSettings(path(name)).lines; }
    void write(const QString& name, const QString& text) {
        ASSERT_TRUE(Text::writeLines(path(name), text.split(u'\n')));
    }
    // Works in the window that `open` shows for "R NAME", and closes it. Gives what was chosen there.
    template <class Open> static QString edit(Open open, QString spec, const std::function<void(TfmCmdGrund&)>& work) {
        inWindow([&](QDialog& window) {
            auto* editor = qobject_cast<TfmCmdGrund*>(&window);
            ASSERT_TRUE(editor);
            work(*editor);
        });
        open(spec);
        return spec;
    }
    // For people: GRANSYN_PICTURES names a folder.
    static void picture(QWidget& window, const QString& name) {
        if (const QByteArray folder = qgetenv("GRANSYN_PICTURES"); !folder.isEmpty())
            window.grab().save(QString::fromLocal8Bit(folder) + u'/' + name + QStringLiteral(".png"));
    }
    template <class Widget> static Widget& in(QWidget& window, const char* name) {
        auto* found = window.findChild<Widget*>(QLatin1String(name));
        EXPECT_TRUE(found) << name;
        return *found;
    }

    std::unique_ptr<QTemporaryDir> home_ = TestSupport::copyOfInstallation();
    MapSession map_;
    SessionScope scope_{map_};
    ScriptedMessages said_;
};
