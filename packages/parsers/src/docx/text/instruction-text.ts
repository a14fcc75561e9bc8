// Some fields have no result of their own: their text stands in the instruction. `EQ` sets
// signs above each other, `MACROBUTTON` and `GOTOBUTTON` show words to click, and `SYMBOL`
// is one sign of a font. Others have one, but in headers and footers it differs from page to
// page: their instruction tells what each page shows.

import { isSymbolFont } from "@orvane/core/fonts/symbol-font";
import type { Run } from "@orvane/core/models/word-text";
import { codePageDecoder } from "../../source/code-pages.ts";
import type { Story } from "../story.ts";
import { equationRuns } from "./equation-runs.ts";
import { instructionWords, type OpenField } from "./fields.ts";

export function instructionRuns(field: OpenField): readonly Run[] {
  if (field.type === "eq") return equationRuns(field);
  if (field.type !== "macrobutton" && field.type !== "gotobutton") return [];
  // The words begin behind the field's name, and that of the macro or place.
  const [before] = /^\s*\S+\s+\S+\s*/.exec(field.instruction) ?? [field.instruction];
  return field.lettersFrom(before.length, field.instruction.trimEnd().length);
}

const pageStories: ReadonlySet<string> = new Set(["w:hdr", "w:ftr"]);

/**
 * A `STYLEREF` in a header or footer tells which chapter a page belongs to. Elsewhere its
 * result holds.
 */
export function repeatedStyleOf(field: OpenField, { part, document }: Story): string | undefined {
  if (field.type !== "styleRef" || !pageStories.has(part.root.name)) return undefined;
  const [, ...words] = instructionWords(field.instruction);
  const name = words.find((word) => !word.startsWith("\\")) ?? "";
  return document.styles.paragraphStyleNamed(/^[1-9]$/.test(name) ? `heading ${name}` : name);
}

/** The same holds for what is worked out from page numbers. */
export function pageFormulaOf(field: OpenField, { part }: Story): string | undefined {
  const isText = !field.holdsObjects && pageStories.has(part.root.name);
  return isText ? field.formulaOfPages : undefined;
}

interface FieldSymbol {
  readonly text: string;
  readonly font: string | undefined;
  readonly fontSize: number | undefined;
}

/** Where symbol fonts have their letters. */
const SHIFT = 0xf000;
const MOST_NARROW = 0xff;
const decodeNarrow = codePageDecoder(1252);

export function readSymbolField(instruction: string): FieldSymbol | undefined {
  const [, sign = "", ...words] = instructionWords(instruction);
  const place = (name: string) => words.findIndex((word) => word.toLowerCase() === name);
  const behind = (name: string) => (place(name) < 0 ? undefined : words[place(name) + 1]);
  const isNumber = /^(0x[\da-f]+|\d+)$/i.test(sign);
  const code = isNumber ? Number(sign) : (sign.codePointAt(0) ?? 0);
  if (code < 0x20 || code > 0x10ffff) return undefined;
  const font = behind("\\f");
  const fontSize = Number(behind("\\s")) || undefined;
  if (!isNumber || code > MOST_NARROW || place("\\u") >= 0) {
    return { text: String.fromCodePoint(code), font, fontSize };
  }
  const isShifted = font !== undefined && isSymbolFont(font);
  const text = isShifted ? String.fromCharCode(SHIFT + code) : decodeNarrow(Uint8Array.of(code));
  return { text, font, fontSize };
}
