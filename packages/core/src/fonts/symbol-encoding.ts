// What the symbol fonts of office documents draw at each byte code, as ordinary
// text. The primary tables name the very glyph; the alternates name a plainer
// character that nearly every machine can draw.
//
// A table is a list for the codes from 0x20: each item is the step, in base 36, from
// the code point before it, and an empty item leaves its code out.

import { once } from "../once.ts";
import { dingbats } from "./dingbats-encoding.ts";
import {
  symbolDeltas,
  webdingsDeltas,
  wingdings2Deltas,
  wingdings3Deltas,
  wingdingsDeltas,
} from "./symbol-encoding-data.ts";

export type SymbolFontKey =
  | "symbol"
  | "wingdings"
  | "wingdings 2"
  | "wingdings 3"
  | "webdings"
  | "monotype sorts"
  | "zapfdingbats";

type SymbolTable = () => ReadonlyMap<number, string>;

// The lists have the typewriter look-alikes of some mathematical signs, and squares and
// circles that most machines draw as colour pictures: bullets would be lost to them.
const corrections: readonly (readonly [SymbolFontKey, code: number, text: string])[] = [
  ["symbol", 0x27, "∋"],
  ["symbol", 0x2a, "∗"],
  ["symbol", 0x7e, "∼"],
  ["wingdings", 0x6c, "●"],
  ["wingdings", 0x6e, "■"],
  ["wingdings 2", 0xa1, "▪"],
  ["webdings", 0x63, "□"],
  ["webdings", 0x67, "■"],
];

export const primarySymbols: Readonly<Record<SymbolFontKey, SymbolTable>> = {
  symbol: once(() => readTable("symbol", symbolDeltas)),
  wingdings: once(() => readTable("wingdings", wingdingsDeltas)),
  "wingdings 2": once(() => readTable("wingdings 2", wingdings2Deltas)),
  "wingdings 3": once(() => readTable("wingdings 3", wingdings3Deltas)),
  webdings: once(() => readTable("webdings", webdingsDeltas)),
  "monotype sorts": () => dingbats,
  zapfdingbats: () => dingbats,
};

const plainSymbolCodes = [
  0xa3, 0xa7, 0xa8, 0xa9, 0xaa, 0xab, 0xac, 0xad, 0xae, 0xaf, 0xb0, 0xb1, 0xb3, 0xb4, 0xb7, 0xb8,
  0xb9,
];

export const alternateSymbols: Readonly<Partial<Record<SymbolFontKey, SymbolTable>>> = {
  symbol: once(() => {
    const symbols = primarySymbols.symbol();
    return new Map(plainSymbolCodes.map((code) => [code, symbols.get(code)!]));
  }),
  wingdings: once(
    () =>
      new Map([
        [0x21, "✏"],
        [0x22, "✂"],
        [0x24, "👓"],
        [0x4a, "☺"],
        [0x4b, "😐"],
        [0x4c, "☹"],
        [0x6c, "●"],
        [0x6e, "■"],
        [0x74, "◆"],
        [0x76, "❖"],
        [0x77, "◆"],
        [0xa7, "▪"],
        [0xdf, "←"],
        [0xe0, "→"],
        [0xe1, "↑"],
        [0xe2, "↓"],
        [0xe3, "↖"],
        [0xe4, "↗"],
        [0xe5, "↙"],
        [0xe6, "↘"],
        [0xfb, "✗"],
        [0xfc, "✓"],
        [0xfd, "☒"],
        [0xfe, "☑"],
      ]),
  ),
  "monotype sorts": () => dingbats,
  zapfdingbats: () => dingbats,
};

function readTable(font: SymbolFontKey, deltas: string): ReadonlyMap<number, string> {
  const table = new Map<number, string>();
  let codePoint = 0;
  deltas.split(",").forEach((delta, index) => {
    if (delta === "") return;
    codePoint += Number.parseInt(delta, 36);
    table.set(0x20 + index, String.fromCodePoint(codePoint));
  });
  for (const [corrected, code, text] of corrections) if (corrected === font) table.set(code, text);
  return table;
}
