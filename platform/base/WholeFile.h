// A file for those who write to a device, such as pictures and PDF writers. It gets its name at commit(); until then,
// and when the disk has refused anything, the old one stays.
#pragma once

#include "platform/base/Files.h"

#include <QIODevice>

class WholeFile : public QIODevice {
public:
    explicit WholeFile(const QString& path) : writer_(path) { open(WriteOnly); }
    bool isSequential() const override { return true; }
    bool commit() { return writer_.commit(); }
    QString error() const { return writer_.error(); }

private:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* data, qint64 size) override {
        return writer_.write({data, qsizetype(size)}) ? size : -1;
    }
    Files::AtomicWriter writer_;
};
