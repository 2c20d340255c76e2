/* A host without Qt, display or application object. Arguments: the library, the program folder, what to do:

     price     diameter of a spruce stand, and a line in the log
     texts     HTML to RTF and on to plain text
     export    the property whose record lies in fast.bin goes into pcSKOG; then its map, and every table anew
     recover   only asks pcSKOG for its properties
     device    finds, fills and empties the first device

   It prints what the library answers. Exit code 0 when every call could be made. */
#include "kvstod2/kvstod2.h"

#include <dlfcn.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static void* library;

/* The function of that name in the library, with the type that kvstod2.h gives it. */
#define CALL(function) ((__typeof__(&function))found(#function))

static void* found(const char* name) {
    void* function = dlsym(library, name);
    if (!function) {
        fprintf(stderr, "%s\n", dlerror());
        exit(3);
    }
    return function;
}

static void hear(void* owner, int kind, const char* caption, const char* text) {
    (void)owner;
    printf("%d %s: %s\n", kind, caption, text);
}

static int shown = 0;
static int progress(const char* text, int done, int total) {
    (void)done, (void)total;
    shown += text != 0;
    return 0;
}

static void price(void) {
    CALL(DBGMessage)(0, "hello from C");
    printf("%.0f %s\n", CALL(FixaDiam)(0, 60, "G28", 8.9, 1), CALL(hrQueryAlias)(1));
}

static void texts(void) {
    char rtf[1000] = "", plain[100] = "", html[1000] = "";
    unsigned length = sizeof plain;
    CALL(RTFFromHTML)("<html>Spara &#xE5;kanten", rtf, sizeof rtf);
    CALL(StripRTF)(rtf, plain, &length);
    CALL(HTMLFromRTF)(rtf, html, sizeof html);
    printf("%s %u %d\n", plain, length, strstr(html, "&#229;kanten") != 0);
}

/* The two-call lists of pcSKOG. */
static char* ask(char* (*list)(char*, unsigned*)) {
    unsigned length = 0;
    list(0, &length);
    char* text = calloc(1, length + 1);
    return list(text, &length) ? text : 0;
}

static void export(const char* folder) {
    char path[4096], property[2006];
    snprintf(path, sizeof path, "%s/fast.bin", folder);
    FILE* file = fopen(path, "rb");
    if (!file || fread(property, 1, sizeof property, file) != sizeof property)
        exit(4);
    fclose(file);
    CALL(SetFastBuf)(0, property);
    printf("running %d, properties %s\n", CALL(pcSkogIsRunning)(), ask(CALL(pcSkogQueryProjects)));
    const char* map = CALL(pcSkogExport)("GSYMall");
    printf("map %s, progress %s\n", map ? map : "none", shown ? "shown" : "silent");
    fflush(stdout);
    if (!map)
        return;
    CALL(pcSkogCopySkogviewFilesToDir)();
    printf("linked %d\n", CALL(pcSkogIdefix)());
    int whole = 0;
    for (char* table = strtok(ask(CALL(pcSkogQueryParadoxTables)), "\","); table; table = strtok(0, "\","))
        whole += CALL(pcSkogRebuildTable)(table);
    snprintf(path, sizeof path, "%s/lkf.txt", folder);
    printf("rebuilt %d, places %d\n", whole, CALL(pcDumpLKF)(path));
    snprintf(path, sizeof path, "%s/fast.bin;%s/lkf.txt", folder, folder);
    printf("copied %d\n", CALL(pcSkogCopyFilesToDir)(path, map));
}

static void device(const char* folder) {
    char names[1000], ids[1000], ritvy[261], sub[261], file[261], list[100], local[4096];
    MtpFileEntry entries[10];
    if (CALL(mtpDevices)(sizeof names, names, ids) <= 0)
        exit(5);
    const int phone = CALL(mtpOpen)(strtok(ids, ";"));
    printf("%s %d %d\n", names, phone, CALL(mtpRitvy)(phone, ritvy));
    snprintf(local, sizeof local, "%s/fast.bin", folder);
    printf("%x", CALL(mtpCreateFolder)(phone, ritvy, "Ekbacken"));
    printf(" %d", CALL(mtpFolder)(phone, ritvy, "ekbacken", sub));
    printf(" %x", CALL(mtpCopyFileToDevice)(phone, local, sub, "fast.bin"));
    printf(" %d", CALL(mtpFile)(phone, sub, "FAST.BIN", file));
    printf(" %d", CALL(mtpFiles)(phone, sub, "*.bin", entries, 10));
    printf(" %u", entries[0].sizeLow);
    snprintf(local, sizeof local, "%s/back.bin", folder);
    printf(" %x", CALL(mtpCopyFileFromDevice)(phone, sub, "fast.bin", local));
    printf(" %x", CALL(mtpCopyFileFromDevice1)(phone, file, local));
    printf(" %d", CALL(mtpSubfolders)(phone, ritvy, list, sizeof list));
    printf(" %s", list);
    printf(" %d", CALL(mtpDeleteFile)(phone, file));
    printf(" %d\n", CALL(mtpDeleteFolder)(phone, sub));
    CALL(mtpClose)(phone);
    printf("%d\n", CALL(mtpRitvy)(phone, ritvy));
}

int main(int count, char** arguments) {
    library = count > 3 ? dlopen(arguments[1], RTLD_NOW) : 0;
    if (!library) {
        fprintf(stderr, "%s\n", dlerror());
        return 2;
    }
    const char *folder = arguments[2], *work = arguments[3];
    CALL(kvSetMessageHandler)(hear);
    CALL(kvSetProgressHandler)(progress);
    CALL(SetPaths)(folder, folder, "Ekbacken", "AV22024.btr");
    if (!strcmp(work, "price"))
        price();
    else if (!strcmp(work, "texts"))
        texts();
    else if (!strcmp(work, "export"))
        export(folder);
    else if (!strcmp(work, "recover"))
        printf("%s\n", ask(CALL(pcSkogQueryProjects)));
    else if (!strcmp(work, "device"))
        device(folder);
    return 0;
}
