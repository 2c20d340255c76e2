#include "platform/registers/Status.h"

QString registerStatusText(RegisterStatus status) {
    switch (status) {
    case RegisterStatus::Ok:
        return QStringLiteral("Inget fel");
    case RegisterStatus::IoError:
        return QStringLiteral("Filen är skadad eller kan inte läsas");
    case RegisterStatus::NotOpen:
        return QStringLiteral("Registret är inte öppet");
    case RegisterStatus::KeyNotFound:
        return QStringLiteral("Posten finns inte");
    case RegisterStatus::DuplicateKey:
        return QStringLiteral("Det finns redan en post med samma nyckel");
    case RegisterStatus::InvalidKey:
        return QStringLiteral("Registret har inte det indexet");
    case RegisterStatus::NoPosition:
        return QStringLiteral("Ingen aktuell post");
    case RegisterStatus::End:
        return QStringLiteral("Inga fler poster");
    case RegisterStatus::FileNotFound:
        return QStringLiteral("Filen finns inte");
    case RegisterStatus::DiskFull:
        return QStringLiteral("Disken är full");
    case RegisterStatus::WrongLength:
        return QStringLiteral("Filen eller posten har inte definitionens uppbyggnad");
    case RegisterStatus::CannotCreate:
        return QStringLiteral("Filen kan inte skapas");
    case RegisterStatus::NotARegister:
        return QStringLiteral("Filen är inget register");
    case RegisterStatus::Unreachable:
        return QStringLiteral("Mappen eller disken kan inte nås");
    case RegisterStatus::NoTransaction:
        return QStringLiteral("Ingen påbörjad transaktion");
    case RegisterStatus::InvalidPosition:
        return QStringLiteral("Posten finns inte längre");
    case RegisterStatus::ReadOnly:
        return QStringLiteral("Registret kan bara läsas");
    case RegisterStatus::FileExists:
        return QStringLiteral("Filen finns redan");
    case RegisterStatus::Conflict:
        return QStringLiteral("Posten har ändrats av någon annan sedan den lästes");
    case RegisterStatus::Busy:
        return QStringLiteral("Filen används av ett annat program");
    case RegisterStatus::Replaced:
        return QStringLiteral(
            "Ett annat program har lagt en ny fil i dess ställe. Stäng fastigheten och öppna den igen");
    case RegisterStatus::WrongMode:
        return QStringLiteral("Filen är redan öppen på ett annat sätt");
    }
    return QStringLiteral("Felkod %1").arg(int(status));
}

RegisterError::RegisterError(RegisterStatus status, const QString& text)
    : std::runtime_error(text.toStdString()), status_(status) {}
