// Programs that are run one after the other while the user waits, above all `rivycmd`. They need no shell, so a name
// with blanks, quotes or "&" stays one word. The windows live on meanwhile; Escape and "Avbryt" end the job within a
// tenth of a second, and a program that hangs is ended with it.
#pragma once

#include <QStringList>
#include <vector>

class MapJob {
public:
    struct Command {
        QString program; // a file, or a name that the system finds
        QStringList arguments;
    };
    struct Result {
        int code = 1;     // of the worst command: 0 fine, 2 with warnings, others failed
        QStringList page; // what the programs said
        bool stopped = false;
        bool done() const { return !stopped && (code == 0 || code == 2); }
        QString fault() const;        // the last line "FEL: ", for people; empty when there is none
        QStringList warnings() const; // the lines "OBS!!" likewise, each once
    };
    // In `folder`. The first command that fails is the last one. One job runs at a time: a second one is refused.
    // `startFile`: what the map program reads in place of RIVYSTAR.INI.
    Result run(const std::vector<Command>& commands, const QString& folder, const QString& caption,
               const QString& startFile = {});
};
