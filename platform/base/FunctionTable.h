// Functions of a library that is loaded by name when it is first needed.
#pragma once

#include <QLibrary>
#include <QString>

class FunctionTable {
public:
    // A bare name is looked for beside the programs only.
    explicit FunctionTable(const QString& library);
    bool load(); // true when the library is there
    QString error() const { return library_.errorString(); }
    template <class F> F* function(const char* name) { return reinterpret_cast<F*>(library_.resolve(name)); }

private:
    QLibrary library_;
};
