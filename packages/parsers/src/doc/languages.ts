// Languages go by numbers: the lower ten bits are the language itself, the rest the region,
// which only matters for Chinese: its signs look different in each.

const languages: Readonly<Record<string, string | undefined>> = Object.fromEntries(
  `1 ar 2 bg 3 ca 4 zh 5 cs 6 da 7 de 8 el 9 en 10 es 11 fi 12 fr 13 he 14 hu 15 is 16 it 17 ja
  18 ko 19 nl 20 nb 21 pl 22 pt 23 rm 24 ro 25 ru 26 hr 27 sk 28 sq 29 sv 30 th 31 tr 32 ur 33 id
  34 uk 35 be 36 sl 37 et 38 lv 39 lt 41 fa 42 vi 43 hy 44 az 45 eu 47 mk 54 af 55 ka 56 fo 57 hi
  58 mt 62 ms 63 kk 65 sw 67 uz 68 tt 69 bn 70 pa 71 gu 72 or 73 ta 74 te 75 kn 76 ml 78 mr 80 mn
  83 km 84 lo 86 gl 91 si 97 ne`
    .split(/\s+/)
    .flatMap((word, index, words) => (index % 2 === 0 ? [[word, words[index + 1]]] : [])),
);

const CHINESE = 4;
const chineseRegions = ["", "TW", "CN", "HK", "SG", "MO"];

/** Nothing for text in no language. */
export function languageTag(stated: number): string | undefined {
  const language = languages[stated & 0x3ff];
  const region = (stated & 0x3ff) === CHINESE ? chineseRegions[stated >> 10] : undefined;
  return region ? `${language}-${region}` : language;
}
