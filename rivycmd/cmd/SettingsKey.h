// The keys of a settings file as one table: a row says of a key in which section it stands, which values it takes and
// when it counts. The run reads by it, a file is written by it, and an editor's page is made from it:
//
//     {u"ManyPage", 'f', [](Fields& f, Job& job) { f.yesNo(job.pages, …); f.number(job.overlap, {0, 999}, …); }},
//
// A key's values stand behind it, between blanks: "ManyPage: J 7". The interpreter hands them over one at a time.
#pragma once

#include "rivycmd/cmd/Fields.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/cmd/SectionLines.h"

// Sets value `number` of a key, and says whether another one follows.
class KeyReader : public Fields {
public:
    KeyReader(const QString& value, int number) : value_(value), number_(number) {}
    SettingsHooks::Value result() const {
        return {.ok = ok_ && at_ >= number_, .wantsMore = at_ > number_, .mayEnd = mayEnd_};
    }

    bool yesNo(bool&, const Name&) override;
    bool number(double&, Range, const Name&, int, Unit) override;
    bool integer(int&, Range, const Name&) override;
    bool word(int&, const std::vector<Word>&, int, const Name&) override;
    bool letter(QChar&, const Name&) override;
    bool text(QString&, const Name&) override;
    bool rest(QString&, const Name&) override;
    bool raw(QString&, const Name&) override;
    bool on(bool&, const Name&) override;
    bool instead(bool&, const QString&, const Name&) override;
    bool extent(TUtbredning&, const Name&) override;
    bool bare() override { return number_ == 0; }
    void mayEnd() override { mayEnd_ |= at_ <= number_; }
    void refuse(const QString& error) override;

protected:
    bool mine() { return ++at_ == number_; }
    QString value_;
    const int number_;
    int at_ = 0; // values that the key has had so far
    bool ok_ = true, mayEnd_ = false;
};

// "Ram: 2.5 0.3 5 0:10:20:30 J 12"
class KeyWriter : public Fields {
public:
    explicit KeyWriter(const QString& key) : key_(key) {}
    QStringList items();                  // none when the key has nothing to say
    bool alone() const { return alone_; } // reading ends at its "N": it needs a line of its own

    bool yesNo(bool&, const Name&) override;
    bool number(double&, Range, const Name&, int, Unit) override;
    bool integer(int&, Range, const Name&) override;
    bool word(int&, const std::vector<Word>&, int, const Name&) override;
    bool letter(QChar&, const Name&) override;
    bool text(QString&, const Name&) override;
    bool rest(QString&, const Name&) override;
    bool raw(QString&, const Name&) override;
    bool on(bool&, const Name&) override;
    bool instead(bool&, const QString&, const Name&) override;
    void again() override;
    bool writing() const override { return true; }
    bool follows(bool) override { return true; }
    bool own(bool differs, const Name&) override { return differs; }
    bool bare() override;

protected:
    bool add(const QString& value);

private:
    const QString key_;
    QStringList items_, values_;
    bool off_ = false, alone_ = false;
};

template <class Job> struct SettingsKey {
    const char16_t* name; // as written; read in any case
    char section;         // see CmdPUtil::SectionLetter
    void (*fields)(Fields& fields, Job& job);
    bool (*applies)(const Job& job) = nullptr; // is written, and its controls are enabled; null: always
};

namespace SettingsKeys {

// `applies` of a key that is only read.
template <class Job> bool never(const Job&) {
    return false;
}

template <class Job> const SettingsKey<Job>* find(const std::vector<SettingsKey<Job>>& keys, const QString& name) {
    for (const SettingsKey<Job>& key : keys)
        if (name.compare(QStringView(key.name), Qt::CaseInsensitive) == 0)
            return &key;
    return nullptr;
}

// Value `number` (from 1) of a key. Not ok: no such key, or not a value for it.
template <class Job>
SettingsHooks::Value read(const std::vector<SettingsKey<Job>>& keys, Job& job, const QString& name,
                          const QString& value, int number) {
    const SettingsKey<Job>* key = find(keys, name);
    if (!key)
        return {.ok = false};
    KeyReader reader(value, number);
    key->fields(reader, job);
    return reader.result();
}

// The key has no values, and has been obeyed.
template <class Job> bool complete(const std::vector<SettingsKey<Job>>& keys, Job& job, const QString& name) {
    const SettingsKey<Job>* key = find(keys, name);
    KeyReader reader({}, 0);
    if (key)
        key->fields(reader, job);
    return key && !reader.result().wantsMore;
}

template <class Job> void write(const std::vector<SettingsKey<Job>>& keys, Job job, char section, SectionLines& lines) {
    for (const SettingsKey<Job>& key : keys) {
        if (key.section != section || (key.applies && !key.applies(job)))
            continue;
        KeyWriter writer(QString::fromUtf16(key.name));
        key.fields(writer, job);
        for (const QString& item : writer.items())
            writer.alone() ? lines.addAlone(item) : lines.add(item);
    }
}

} // namespace SettingsKeys
