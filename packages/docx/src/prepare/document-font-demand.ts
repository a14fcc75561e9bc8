// Which fonts the text of a document asks for: an entry for each of them, with all text that
// is set in it.

import type { DocModel } from "@orvane/core/models/word-document";
import type { Steps } from "../flow/steps.ts";
import {
  type FontDemandEntry,
  noteSeparatorFontDemand,
  paragraphFontDemand,
} from "../text/segments/font-demand.ts";
import { visitParagraphs } from "./walk-document.ts";

/**
 * Visits the paragraphs in steps and merges their demands as they come. The result is complete
 * only once the generator has run to its end.
 */
export function* documentFontDemand(document: DocModel): Steps<readonly FontDemandEntry[]> {
  const demand = new DemandByFont();
  yield* visitParagraphs(document, (paragraph) => {
    for (const entry of paragraphFontDemand(paragraph)) demand.add(entry);
    for (const run of paragraph.runs) {
      // Text along a path belongs to a shape and not to a text run, so its font is added here.
      if (run.type !== "shape" || !run.textPath) continue;
      const { string: text, fontFamily, bold = false, italic = false } = run.textPath;
      demand.add({ text, fontFamilies: [fontFamily], bold, italic });
    }
  });
  // Separators of notes are not paragraphs of the text and are added apart. Without note settings
  // the defaults of `noteSeparatorFontDemand` apply.
  for (const entry of noteSeparatorFontDemand(document.__noteLayoutSettings ?? {}))
    demand.add(entry);
  return demand.entries;
}

/**
 * Merges demands that differ only in their text, so that each combination of font, language and
 * style is asked for once.
 */
class DemandByFont {
  readonly #known = new Map<
    string,
    { readonly entry: FontDemandEntry; readonly texts: string[] }
  >();

  add(entry: FontDemandEntry): void {
    const { fontFamilies, latinFontFamily, eastAsiaLanguage, lineLetter, bold, italic, text } =
      entry;
    // Holds the fields that keep two entries apart. Bold and regular text in the same font
    // therefore stay two entries.
    const key = `${fontFamilies.join("|")}|${latinFontFamily}|${eastAsiaLanguage}|${lineLetter}|${bold}|${italic}`;
    const known = this.#known.get(key);
    // The first demand for a font is kept even if its text is empty, since the font is still asked
    // for. Later empty texts add nothing.
    if (!known) this.#known.set(key, { entry, texts: [text] });
    else if (text) known.texts.push(text);
  }

  get entries(): readonly FontDemandEntry[] {
    // Texts are gathered in lists and joined only here. "ab" and then "ba" give "abba": letters
    // that repeat are kept.
    return Array.from(this.#known.values(), ({ entry, texts }) => ({
      ...entry,
      text: texts.join(""),
    }));
  }
}
