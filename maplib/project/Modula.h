// Texts in fixed fields of records and files: code page 1252, ended by a zero unless the field is full. The field's
// size is the span's.
#pragma once

#include <QString>
#include <optional>
#include <span>

namespace Modula {

using Field = std::span<char>;
using ConstField = std::span<const char>;

int AssignStr(Field field, const QString& text); // the text's full length
QString ArrayToStr(ConstField field);
int Length(ConstField field);
void AssignArray(Field to, ConstField from);
void Concat(ConstField a, ConstField b, Field to); // `to` may be a or b
void Append(Field to, ConstField text);
void Insert(ConstField text, Field into, int position);
void Delete(Field field, int position, int count);
int Extract(ConstField from, int position, int count, Field to); // how many characters were copied
bool Equal(ConstField a, ConstField b);                          // two empty fields are not equal
int FindChar(ConstField field, char c);                          // -1: not there
std::optional<int> ArrayToInt(ConstField field);

} // namespace Modula
