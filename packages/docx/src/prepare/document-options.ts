// What the settings of a document mean for all of its text.

import type { Block, DocModel, DocSettings } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import {
  chineseLineStartForbidden,
  defaultKinsokuRules,
  type KinsokuRules,
  lenientLineStartForbidden,
} from "@orvane/core/text/kinsoku";
import type { DocumentLayoutOptions } from "../paragraph/line-context.ts";
import { deriveCompatSwitches } from "../text/runs/compat-switches.ts";
import { hasEastAsianCharacter } from "../text/shaping/text-classes.ts";

/**
 * Half an inch. It also stands in for a tab distance of zero or less, which would not lead the
 * text on.
 */
const DEFAULT_TAB_PT = 36;

/**
 * Gathers what is the same for the whole document, so that the layout of a paragraph need not go
 * back to its settings. Whether there is East Asian text is found from the body alone, tables
 * included.
 */
export function buildDocumentLayoutOptions(document: DocModel): DocumentLayoutOptions {
  const { settings = {}, normalStyleFontSize = 10 } = document;
  const { defaultTabStop, characterSpacingControl, mathDefJc } = settings;
  return {
    compat: deriveCompatSwitches(settings),
    kinsoku: kinsokuRules(settings, document.cjkLanguage),
    defaultTabPt: defaultTabStop && defaultTabStop > 0 ? defaultTabStop : DEFAULT_TAB_PT,
    characterSpacingControl,
    mathDefJc,
    documentHasEastAsianText: hasEastAsianBlocks(document.body),
    normalStyleFontSizePt: normalStyleFontSize,
  };
}

/**
 * Chooses the characters that may not begin or end a line. A list in the document replaces the
 * built-in one and is not added to it.
 */
function kinsokuRules(
  { kinsoku, strictFirstAndLastChars, noLineBreaksBefore, noLineBreaksAfter }: DocSettings,
  language: DocModel["cjkLanguage"],
) {
  // `Array.from` goes by code points, so a character made of two UTF-16 units stays one entry.
  const codePoints = (text: string) => new Set(Array.from(text, (one) => one.codePointAt(0)!));
  const { lineStartForbidden, lineEndForbidden } = defaultKinsokuRules;
  // A document without a language counts as not Chinese and gets the Japanese list, as a Korean
  // one does. The strict setting makes no difference to Chinese.
  const isChinese = language !== undefined && language !== "jp" && language !== "kr";
  const japanese = strictFirstAndLastChars ? lineStartForbidden : lenientLineStartForbidden;
  const ownLineStart = isChinese ? chineseLineStartForbidden : japanese;
  // The rules hold unless they are switched off expressly. The lists are compared with undefined,
  // so an empty list from the document counts as its own and forbids nothing.
  return {
    enabled: kinsoku !== false,
    lineStartForbidden:
      noLineBreaksBefore === undefined ? ownLineStart : codePoints(noLineBreaksBefore),
    lineEndForbidden:
      noLineBreaksAfter === undefined ? lineEndForbidden : codePoints(noLineBreaksAfter),
  } satisfies KinsokuRules;
}

function hasEastAsianBlocks(blocks: readonly Block[]): boolean {
  return blocks.some((block) => {
    if (block.type === "paragraph") return hasEastAsianText(block);
    if (block.type !== "table") return false;
    // Cells hold blocks again, so tables within tables are searched as well. The search ends at
    // the first match.
    return block.rows.some(({ cells }) => cells.some(({ content }) => hasEastAsianBlocks(content)));
  });
}

export function hasEastAsianText({ runs }: Pick<Paragraph, "runs">): boolean {
  return runs.some((run) => run.type === "text" && hasEastAsianCharacter(run.text));
}
