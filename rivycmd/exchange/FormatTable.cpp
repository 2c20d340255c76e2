#include "rivycmd/exchange/formats/Formats.h"

const std::vector<MapFormat>& mapFormats() {
    static const std::vector<MapFormat> formats{ExImDxf::format(),    ExImFlyt::format(), Kf::format(),
                                                Gen::format(),        VgKart::format(),   MapInfo::format(),
                                                ExImOrtN::format(),   ExImOcad::format(), ExImShap::format(),
                                                ExImPolish::format(), TxFiler::format(),  ExImSos::format()};
    return formats;
}

const MapFormat* mapFormat(QStringView word) {
    for (const MapFormat& format : mapFormats())
        if (word.compare(format.word, Qt::CaseInsensitive) == 0)
            return &format;
    return nullptr;
}
