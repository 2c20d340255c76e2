// Projects and where their files are. A project is a folder whose subfolders are maps; projects nest, the topmost is
// the base folder. Each has a folder RITVY.UBE with settings files, named by a level spec: "R Skog" is Skog of the base
// folder, "P Skog" of the current project, "K Skog" of the map, "1 Skog" of the project one below the base.
#pragma once

#include "maplib/MapSession.h"

#include <QString>
#include <QStringList>
#include <array>
#include <optional>
#include <vector>

namespace ProjUtil {

// The map library's view of the active project; common/Project.h has the plan's.
struct TActProjPara {
    bool startFlag = false;
    QString startFolder;   // the current folder when the start file was read
    QString projectFolder; // the current project
    QString mapName;       // a subfolder of it; empty: no map
    QString sheet = QStringLiteral("0101");
    QString fifth;
};

} // namespace ProjUtil

// The start file RIVYSTAR.INI as read. plan writes it.
struct StartSettings {
    std::array<int, 7> screen{};
    std::array<bool, 2> screenFlags{};
    QStringList recent;  // at most five
    QStringList entries; // "project folder=map;sheet"
    QStringList plans;   // the main program's own: "project folder=property;year"
};

struct ProjectState {
    ProjUtil::TActProjPara active;
    QStringList levels; // the project chain: the current project, its parent, ..., the base folder
    StartSettings start;
};

// The project tree PROJTRAD.INI, node by node as it is shown.
struct ProjectNode {
    int depth = 0;  // 0 at the top
    QString folder; // may be "A:" or a handheld path
    QString title;
    QString text() const;
    friend bool operator==(const ProjectNode&, const ProjectNode&) = default;
};
struct ProjectTree {
    std::vector<ProjectNode> nodes;
    int selected = -1;
    int find(const QString& folder) const; // whatever its case; -1: not there
};

namespace ProjUtil {

inline ProjectState& state() {
    return session().part<ProjectState>();
}
inline TActProjPara& ActiveProject() {
    return state().active;
}
inline QStringList& ProjectLevels() {
    return state().levels;
}
inline int ProjectLevelCount() {
    return int(state().levels.size());
}

// Files that lie in a project may name it and its neighbours from where they are: "." and "./Norra".
QString FolderFrom(const QString& start, const QString& folder);
QString FolderSeenFrom(const QString& start, const QString& folder); // as such a file is to name it; others stay whole
QString LastProjectFolder();                                         // the base folder
QString MapFolder();                                                 // the current map's
QString MapFolder(const QString& projectFolder, const QString& map);
QString SheetFileName(int row, int column); // "FAST0110.KAR" in the map's folder

struct SheetNumber {
    int row = 1, column = 1; // 1..10
    friend bool operator==(SheetNumber, SheetNumber) = default;
};
std::optional<SheetNumber> ParseSheetNumber(QStringView text); // the four digits that the text begins with
QString SheetNumberText(int row, int column);                  // "0110"

// A name that may become part of a settings file's name. Names from files must pass before they become paths.
bool IsValidFileName(const QString& name);

inline const QString settingsFolder = QStringLiteral("RITVY.UBE"); // in each project's folder
bool SameFolder(const QString& a, const QString& b);               // whatever their case, separators and last separator

struct LevelSpec {
    int level = 0; // 0 the base folder .. ProjectLevelCount() the map's folder
    QString name;
};
LevelSpec ParseSpec(const QString& spec);
QString LevelName(int level); // "R", "P", "K" or the number

// The file of a kind ("M_", "K_", "Dd", ...) and a level spec, there or not. Empty when the name is not valid; the name
// may be "*" for a mask.
QString SettingsFilePath(const QString& kind, const QString& spec);
// Specs of the files of a kind, the map's first, then from the current project up to `lowestLevel` (0: the base
// folder).
QStringList ListSettingsFiles(const QString& kind, int lowestLevel = 0, bool withMap = false);
QStringList SettingsFilesOfLevel(const QString& kind, int level);

// Reads the tree of the base folder, selects the current project in it (or makes the base folder the current project)
// and sees to its two special entries at the end.
ProjectTree LoadProjectTree(const QString& baseFolder);
bool SaveProjectTree(const QString& baseFolder, const ProjectTree& tree);
void EnsureSpecialTreeEntries(ProjectTree& tree);
bool IsTopLevelNode(const ProjectTree& tree, int index); // the backup and handheld entries
// The chain from a node up to the base folder; `folder` is the node's own.
void BuildProjectChain(const ProjectTree& tree, int index, const QString& folder);

// Reads the start file in the start folder. False after a message. With a tree it is loaded and filled too.
bool LoadStartSettings(const QString& fileName, ProjectTree* tree = nullptr);
void StoreProjectEntry(const QString& map, const QString& sheet); // remembers them for the current project
QString GetProjectEntry();                                        // "map;sheet"
// One line a project among those of a start file.
void StoreEntry(QStringList& entries, const QString& folder, const QString& value);
QString FindEntry(const QStringList& entries, const QString& folder);

} // namespace ProjUtil
