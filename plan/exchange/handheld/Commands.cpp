#include "plan/data/MainCommands.h"
#include "plan/exchange/handheld/ExportSeamlessToPDA.h"
#include "plan/exchange/handheld/MTPForm.h"

void addHandheld() {
    const QString menu = QStringLiteral("&Arkiv/&Handdator");
    const auto add = [&](const char* name, const char* text, auto run) {
        const QString caption = QString::fromUtf8(text);
        MainCommands::add({.name = QString::fromLatin1(name),
                           .menu = menu,
                           .text = caption,
                           .run = [=] { run(QString(caption).remove(QStringLiteral("..."))); },
                           .enabled = MainCommands::propertyIsOpen});
    };
    add("mnuToHandheld", "Till &handdator...", MTPForm::ExportToDevice);
    add("mnuFromHandheldChanges", "Från handdator, &ändrade bestånd...",
        [](const QString& caption) { MTPForm::ImportFromDevice(caption, true); });
    add("mnuFromHandheldAll", "Från handdator, &alla bestånd...",
        [](const QString& caption) { MTPForm::ImportFromDevice(caption, false); });
    add("mnuSeamlessToHandheld", "&Sömlös bakgrund till Handdatorn", ExportSeamlessToPDA::Run);
}
