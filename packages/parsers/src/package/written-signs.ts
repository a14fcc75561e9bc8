// Which East Asian signs a document can show: its large fonts are cut down to these. They are
// looked for in every text part, whatever it is good for, which is far quicker than to read
// the parts.

import { decodeXml } from "../xml/decode-xml.ts";
import type { OfficeParts } from "./office-package.ts";

/** What lists, dates and page numbers write by themselves. */
const countingSigns =
  "零〇一二三四五六七八九十百千万萬億兆壹贰貳叁參参肆伍陆陸柒捌玖拾佰仟阡弐壱" +
  "甲乙丙丁戊己庚辛壬癸子丑寅卯辰巳午未申酉戌亥年月日時时分秒前後后上下星期週周曜火水木金土" +
  "영공일이삼사오육칠팔구십백천만년월시분초전후요화수목금토가나다라마바사아자차카타파하";

const FIRST_SIGN = 0x3400;
const references = /&#(?:x([0-9a-f]+)|(\d+));/gi;

export function findWrittenSigns(file: OfficeParts): ReadonlySet<number> {
  const signs = new Set<number>();
  const addAll = (text: string) => {
    for (let at = 0; at < text.length; at++) {
      if (text.charCodeAt(at) < FIRST_SIGN) continue;
      const code = text.codePointAt(at)!;
      signs.add(code);
      if (code > 0xffff) at += 1;
    }
  };
  addAll(countingSigns);
  for (const part of file.partNames) {
    if (!part.toLowerCase().endsWith(".xml")) continue;
    const text = decodeXml(file.read(part));
    addAll(text);
    for (const [, hexadecimal, decimal] of text.matchAll(references)) {
      signs.add(hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal));
    }
  }
  return signs;
}
