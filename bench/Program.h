// What a program costs that is started, waited for, and not listened to.
#pragma once

#include <QStringList>
#include <chrono>
#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

struct Cost {
    double seconds = 0, megabytes = 0;
    double processor = 0; // seconds; the same however busy the machine is
    int code = 0;
};

inline Cost run(const QStringList& command) {
    std::vector<QByteArray> words;
    for (const QString& word : command)
        words.push_back(word.toLocal8Bit());
    std::vector<char*> arguments;
    for (QByteArray& word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t quiet;
    posix_spawn_file_actions_init(&quiet);
    posix_spawn_file_actions_addopen(&quiet, 1, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addopen(&quiet, 2, "/dev/null", O_WRONLY, 0);
    const auto start = std::chrono::steady_clock::now();
    pid_t child = 0;
    Cost cost{0, 0, 0, -1};
    if (posix_spawnp(&child, arguments[0], &quiet, nullptr, arguments.data(), environ) != 0)
        return cost;
    rusage used{};
    wait4(child, &cost.code, 0, &used);
    posix_spawn_file_actions_destroy(&quiet);
    cost.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    cost.processor = double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
                     double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
    cost.megabytes = double(used.ru_maxrss) / 1024;
    return cost;
}

// In a process of its own: what it takes up would else count for every program started later.
inline Cost apart(const auto& work) {
    const auto start = std::chrono::steady_clock::now();
    const pid_t child = fork();
    if (child == 0) {
        work();
        _exit(0);
    }
    Cost cost;
    waitpid(child, &cost.code, 0);
    cost.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    return cost;
}
