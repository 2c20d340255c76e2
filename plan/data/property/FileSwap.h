// A FileSwap of registers: what fails there is a RegisterError, as in all that a run over a property does.
#pragma once

#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/registers/Status.h"

#include <memory>
#include <type_traits>

class RegisterSwap {
public:
    explicit RegisterSwap(const QString& folder)
        : swap_(asked(RegisterStatus::Busy, [&] { return std::make_unique<FileSwap>(folder); })) {}
    void replace(const QString& path, const QString& replacement = {}, const QString& keepAs = {}) {
        asked(RegisterStatus::IoError, [&] { swap_->replace(path, replacement, keepAs); });
    }
    void commit() {
        asked(RegisterStatus::IoError, [&] { swap_->commit(); });
    }
    static bool recover(const QString& folder) {
        return asked(RegisterStatus::IoError, [&] { return FileSwap::recover(folder); });
    }

private:
    template <class Step> static std::invoke_result_t<Step> asked(RegisterStatus status, Step step) {
        try {
            return step();
        } catch (const FileError& error) {
            throw RegisterError(status, error.text());
        }
    }
    std::unique_ptr<FileSwap> swap_;
};
