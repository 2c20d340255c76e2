/* Reads the waypoints of a receiver and follows its position through the library alone, as any program may: no Qt, no
   display, no event loop. Argument: the library. Prints the waypoints and one position. */
#include <dlfcn.h>
#include <stdio.h>
#include <time.h>

int main(int count, char** arguments) {
    void* library = count > 1 ? dlopen(arguments[1], RTLD_NOW) : 0;
    if (!library) {
        fprintf(stderr, "%s\n", dlerror());
        return 2;
    }
    int (*read_list)(size_t, int*) = dlsym(library, "GetWaypointListFromGPS");
    int (*first)(char**, int*, char**, int*, double*, double*, double*) = dlsym(library, "GetFirstWP");
    int (*next)(char**, int*, char**, int*, double*, double*, double*) = dlsym(library, "GetNextWP");
    int (*on)(void) = dlsym(library, "RealTimeOn");
    int (*off)(void) = dlsym(library, "RealTimeOff");
    int (*now)(double*, double*, double*, double*, double*) = dlsym(library, "GetRealTime");
    if (!read_list || !first || !next || !on || !off || !now)
        return 3;

    int entries = 0, status = read_list(0, &entries);
    printf("%d %d\n", status, entries);
    char name[20], comment[60], *name_at = name, *comment_at = comment;
    int name_length = 19, comment_length = 59;
    double latitude = 0, longitude = 0, altitude = 0, course = 0, speed = 0;
    for (status = first(&name_at, &name_length, &comment_at, &comment_length, &latitude, &longitude, &altitude);
         !status;
         status = next(&name_at, &name_length, &comment_at, &comment_length, &latitude, &longitude, &altitude)) {
        printf("%s %.4f %.4f %s\n", name, latitude, longitude, comment);
        name_length = 19;
        comment_length = 59;
    }

    latitude = 0;
    if (on())
        return 4;
    for (int tries = 0; tries < 100 && speed == 0; ++tries) {
        const struct timespec moment = {0, 50000000};
        nanosleep(&moment, 0);
        if (now(&latitude, &longitude, &altitude, &course, &speed))
            return 5;
    }
    printf("%.4f %.4f %.1f\n", latitude, longitude, speed);
    return off() || now(&latitude, &longitude, &altitude, &course, &speed) != -54;
}
