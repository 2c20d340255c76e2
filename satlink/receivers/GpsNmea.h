// Receivers that only tell where they are: NMEA 0183 position sentences of any talker. A fix is announced once a cycle
// of sentences, when its trigger sentence comes.
#pragma once

#include "satlink/receivers/GpsCom.h"
#include "satlink/receivers/Sentences.h"

#include <array>

class TGpsNMEACom : public TGpsCom {
public:
    using TGpsCom::TGpsCom;

    void DataReceived(QByteArrayView bytes) override;
    int ReadTime() override { return 0; }
    int ReadPosition() override { return 0; }
    int StartRealTime() override;

protected:
    virtual void lineReceived(QByteArrayView line); // without its line end
    void decodePosition(QByteArrayView line);       // one that begins with "$"

    // For descendants: a sentence with all its fields has been read; a sentence is none of a position.
    virtual void SentenceDone() {}
    virtual void UnknownSentence() {}

    TextPieces fields_;
    QByteArray trigger_;      // such as "RMC"; none until real time begins
    bool untriggered_ = true; // without a trigger one is looked for

private:
    void decodeGga();
    void decodeGsa();
    void decodeRmc();
    void decodeVtg();
    void decodeGll();
    void promote();
    void moveTrigger();

    QByteArray line_;
    int bytes_ = 0;               // since the trigger came
    std::array<int, 3> seen_{};   // how often each possible trigger has come since then
    bool differential_ = false;   // the last GGA said so
    bool satellitesGoOn_ = false; // a GSA came last: one more tells of another satellite system
};
