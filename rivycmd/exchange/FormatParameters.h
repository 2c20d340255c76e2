// What F_PARA sets: a struct of each format's own, which nobody else knows.
#pragma once

#include <any>
#include <map>
#include <typeindex>

class FormatParameters {
public:
    // With the struct's defaults until something has been set.
    template <class T> const T& of() const {
        static const T untouched{};
        const auto found = all_.find(typeid(T));
        return found == all_.end() ? untouched : *std::any_cast<T>(&found->second);
    }
    template <class T> T& of() {
        std::any& own = all_[typeid(T)];
        if (!own.has_value())
            own = T{};
        return *std::any_cast<T>(&own);
    }

private:
    std::map<std::type_index, std::any> all_;
};
