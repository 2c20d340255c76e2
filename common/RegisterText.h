// A register as text and back, UTF-8, for people, tests and the installation's sources.
//
// As blocks, one a record and parted by empty lines:    As a table:
//     ATGKOD=1                                              ATGKOD,ATGNAMN
//     ATGNAMN=Slutavverkning                                1,Slutavverkning
//
// Fields that are 0 or empty are left out; \n, \r and \\ stand for themselves in texts of blocks. Numbers have a point,
// dates are yyyy-MM-dd. Records come by the register's first key, so that two dumps can be compared.
#pragma once

#include "platform/registers/RecordManager.h"

class QIODevice;

namespace RegisterText {

enum class Form { Blocks, Table };
// Only the given fields, or all that hold anything. Throws RegisterError when not every record could be read.
void write(const Register& reg, QIODevice& out, Form form = Form::Blocks, const QStringList& fields = {});

// Replaces all records of an open register by those of the text, in either form; all or nothing. False with the line
// and its fault when a field or value is wrong or a key is there twice.
bool read(Register& reg, QIODevice& in, QString* error);

} // namespace RegisterText
