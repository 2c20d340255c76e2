// The other end of a serial line: what a program writes to the port `name()` is read here, and the other way round.
#pragma once

#include <QByteArray>
#include <QString>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

class PseudoTerminal {
public:
    PseudoTerminal() : master_(posix_openpt(O_RDWR | O_NOCTTY)) {
        grantpt(master_);
        unlockpt(master_);
        name_ = QString::fromLocal8Bit(ptsname(master_));
        // Held open, so that the port stays while programs come and go; raw, so that it sends nothing back by itself.
        port_ = open(ptsname(master_), O_RDWR | O_NOCTTY);
        termios raw;
        tcgetattr(port_, &raw);
        cfmakeraw(&raw);
        tcsetattr(port_, TCSANOW, &raw);
        fcntl(master_, F_SETFL, O_NONBLOCK);
    }
    ~PseudoTerminal() { pull(); }
    PseudoTerminal(const PseudoTerminal&) = delete;
    PseudoTerminal& operator=(const PseudoTerminal&) = delete;

    const QString& name() const { return name_; }
    int handle() const { return master_; }

    // As the program has set the line; 0 for a speed that is none of the usual ones.
    int baud() const {
        termios now;
        tcgetattr(port_, &now);
        switch (cfgetospeed(&now)) {
        case B4800:
            return 4800;
        case B9600:
            return 9600;
        case B19200:
            return 19200;
        case B38400:
            return 38400;
        case B115200:
            return 115200;
        }
        return 0;
    }

    // Waits at most `ms` for the first byte, then takes what is there.
    QByteArray read(int ms = 0) {
        pollfd ready{master_, POLLIN, 0};
        char bytes[4096];
        const ssize_t count = ::poll(&ready, 1, ms) > 0 ? ::read(master_, bytes, sizeof bytes) : 0;
        return QByteArray(bytes, count > 0 ? int(count) : 0);
    }
    // Waits while the program at the other end does not read.
    bool write(QByteArrayView bytes) {
        while (!bytes.isEmpty()) {
            const ssize_t count = ::write(master_, bytes.data(), size_t(bytes.size()));
            if (count > 0) {
                bytes = bytes.sliced(count);
            } else {
                pollfd room{master_, POLLOUT, 0};
                if (errno != EAGAIN || ::poll(&room, 1, 10000) <= 0)
                    return false;
            }
        }
        return true;
    }
    // As a cable that is pulled out with its adapter.
    void pull() {
        if (master_ >= 0) {
            close(port_);
            close(master_);
        }
        master_ = -1;
    }

private:
    int master_, port_;
    QString name_;
};
