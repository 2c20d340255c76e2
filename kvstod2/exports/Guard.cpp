#include "kvstod2/exports/Guard.h"

#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

#include <algorithm>

void* Speaking::speaker = nullptr;

namespace {

KvProgressHandler progressHandler = nullptr;

// A run of the library's, shown by the host.
class HostProgress : public Progress {
public:
    HostProgress(KvProgressHandler handler, const QString& caption, qint64 maximum) : handler_(handler) {
        show(caption, 0, maximum);
    }
    ~HostProgress() override { handler_(nullptr, 0, 0); }
    void show(const QString& text, qint64 done, qint64 maximum) override {
        const auto number = [](qint64 value) { return int(std::clamp<qint64>(value, 0, INT_MAX)); };
        stopped_ = handler_(text.toUtf8().constData(), number(done), number(maximum)) != 0;
    }
    bool cancelled() override { return stopped_; }
    void goOn() override { stopped_ = false; }
    int interval() const override { return 30; } // the host itself listens to its user ten times a second

private:
    KvProgressHandler handler_;
    bool stopped_ = false;
};

class HostMessages : public UnattendedMessages {
public:
    void error(const QString& text, const QString& caption) override {
        say(Library::Kind::Error, text, caption, "Felmeddelande");
    }
    void warning(const QString& text, const QString& caption) override {
        say(Library::Kind::Warning, text, caption, "Varning");
    }
    void info(const QString& text, const QString& caption) override {
        say(Library::Kind::Information, text, caption, "Information");
    }
    std::unique_ptr<Progress> progress(const QString& caption, qint64 maximum) override {
        return progressHandler ? std::make_unique<HostProgress>(progressHandler, caption, maximum) : nullptr;
    }

private:
    static void say(Library::Kind kind, const QString& text, const QString& caption, const char* otherwise) {
        Library::instance().say(Speaking::speaker, kind, caption.isEmpty() ? QString::fromLatin1(otherwise) : caption,
                                text);
    }
};

} // namespace

Library& library() {
    static const bool once = (installMessages(std::make_unique<HostMessages>()), true);
    Q_UNUSED(once);
    return Library::instance();
}

void setProgressHandler(KvProgressHandler handler) {
    progressHandler = handler;
}
