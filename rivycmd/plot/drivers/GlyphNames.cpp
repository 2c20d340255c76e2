#include "rivycmd/plot/drivers/GlyphNames.h"

#include <QList>

QByteArray glyphName(int code) {
    static const QList<QByteArray> names =
        QByteArray( // sixteen to a line, from 128
            "Euro - quotesinglbase florin quotedblbase ellipsis dagger daggerdbl circumflex perthousand Scaron "
            "guilsinglleft OE - Zcaron - "
            "- quoteleft quoteright quotedblleft quotedblright bullet endash emdash tilde trademark scaron "
            "guilsinglright oe - zcaron Ydieresis "
            "space exclamdown cent sterling currency yen brokenbar section dieresis copyright ordfeminine "
            "guillemotleft "
            "logicalnot hyphen registered macron "
            "degree plusminus twosuperior threesuperior acute mu paragraph periodcentered cedilla onesuperior "
            "ordmasculine guillemotright onequarter onehalf threequarters questiondown "
            "Agrave Aacute Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute Ecircumflex Edieresis Igrave "
            "Iacute Icircumflex Idieresis "
            "Eth Ntilde Ograve Oacute Ocircumflex Otilde Odieresis multiply Oslash Ugrave Uacute Ucircumflex Udieresis "
            "Yacute Thorn germandbls "
            "agrave aacute acircumflex atilde adieresis aring ae ccedilla egrave eacute ecircumflex edieresis igrave "
            "iacute icircumflex idieresis "
            "eth ntilde ograve oacute ocircumflex otilde odieresis divide oslash ugrave uacute ucircumflex udieresis "
            "yacute thorn ydieresis "
            "Amacron amacron Abreve abreve Aogonek aogonek Cacute cacute Ccircumflex ccircumflex Cdotaccent cdotaccent "
            "Ccaron ccaron Dcaron dcaron "
            "Dcroat dcroat Emacron emacron Ebreve ebreve Edotaccent edotaccent Eogonek eogonek Ecaron ecaron "
            "Gcircumflex gcircumflex Gbreve gbreve "
            "Gdotaccent gdotaccent Gcommaaccent gcommaaccent Hcircumflex hcircumflex - - Itilde itilde Imacron imacron "
            "Ibreve ibreve Iogonek iogonek "
            "Idotaccent dotlessi - - Jcircumflex jcircumflex Kcommaaccent kcommaaccent - Lacute lacute Lcommaaccent "
            "lcommaaccent Lcaron lcaron Ldot "
            "ldot Lslash lslash Nacute nacute Ncommaaccent ncommaaccent Ncaron ncaron - - - Omacron omacron Obreve "
            "obreve "
            "Ohungarumlaut ohungarumlaut OE oe Racute racute Rcommaaccent rcommaaccent Rcaron rcaron Sacute sacute "
            "Scircumflex scircumflex Scedilla scedilla "
            "Scaron scaron Tcommaaccent tcommaaccent Tcaron tcaron Tbar tbar Utilde utilde Umacron umacron Ubreve "
            "ubreve "
            "Uring uring "
            "Uhungarumlaut uhungarumlaut Uogonek uogonek Wcircumflex wcircumflex Ycircumflex ycircumflex Ydieresis "
            "Zacute zacute Zdotaccent zdotaccent Zcaron zcaron")
            .split(' ');
    const QByteArray name = names.value(code - firstGlyphName);
    return name == "-" ? QByteArray() : name;
}
