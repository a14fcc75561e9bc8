// Which fonts a document's text will ask for, told before anything is laid out: the
// machine is asked for them first. One font may come up many times.

import type { NoteLayoutSettings } from "@orvane/core/models/word-notes";
import type { FontFacts, Paragraph, Run } from "@orvane/core/models/word-text";
import { type Capitals, capitalized } from "../runs/capitals.ts";
import { lettersOfDates } from "../runs/field-text.ts";
import { slotFontFamily } from "../shaping/shape-request.ts";
import { anchorHostLetter } from "./object-segments.ts";
import { runFonts } from "./run-format.ts";

export interface FontDemandEntry {
  /** The text is empty where only the height of the font matters. */
  readonly text: string;
  /** A letter that nobody reads, and that makes lines as high as if it stood there. */
  readonly lineLetter?: string;
  readonly eastAsiaLanguage?: string;
  readonly fontFamilies: readonly (string | undefined)[];
  /** Null when the text names none, and so takes the theme's. */
  readonly latinFontFamily?: string | null;
  readonly bold: boolean;
  readonly italic: boolean;
}

type FontDemand = Generator<FontDemandEntry, void>;

function* textFontDemand(text: string, facts: FontFacts): FontDemand {
  const { bold = false, italic = false, boldCs = false, italicCs = false, fontSlots } = facts;
  const selection = { ...runFonts(facts), weight: 400, style: "normal" } as const;
  const ascii = slotFontFamily(selection, "ascii");
  const highAnsi = slotFontFamily(selection, "highAnsi");
  const eastAsia = slotFontFamily(selection, "eastAsia");
  const complexScript = slotFontFamily(selection, "complexScript");
  const common = { text, eastAsiaLanguage: facts.langEastAsia };
  const latinFontFamily = ascii ?? highAnsi ?? null;
  yield { ...common, fontFamilies: [ascii, highAnsi, eastAsia], latinFontFamily, bold, italic };

  const mayBeComplex =
    facts.cs ||
    facts.rtl ||
    facts.fontFamilyCs ||
    fontSlots?.direct.complexScript ||
    fontSlots?.themePresent?.complexScript;
  if (mayBeComplex && complexScript) {
    yield { ...common, fontFamilies: [complexScript], bold: boldCs, italic: italicCs };
  }
}

/** What stands inside a shape is the business of whoever walks the document. */
function* runFontDemand(run: Run): FontDemand {
  if ("__inlineObjectFontFacts" in run && run.__inlineObjectFontFacts) {
    yield* textFontDemand("", run.__inlineObjectFontFacts);
  }
  switch (run.type) {
    case "text":
      yield* textFontDemand(writtenText(run), run);
      yield* guideFontDemand(run);
      break;
    case "field":
      yield* textFontDemand(run.fallbackText + lettersOfDates(run), run);
      break;
    case "anchorHost":
      for (const entry of textFontDemand("", run))
        yield { ...entry, lineLetter: anchorHostLetter(run) };
  }
}

/** Fonts come in parts, and capitals need not be in the same one as their letters. */
function writtenText(run: Capitals & { readonly text: string }): string {
  return run.allCaps || run.smallCaps ? run.text + capitalized(run.text, run) : run.text;
}

/** A guide text has fonts of its own, or else those of the text under it. */
function* guideFontDemand(run: Extract<Run, { type: "text" }>): FontDemand {
  const guideRuns = run.ruby ? (run.__typographyAcquisition?.ruby?.guideRuns ?? []) : [];
  for (const { text, fonts, ...format } of guideRuns) {
    if (!fonts) continue;
    const own = runFonts(run).fonts;
    const direct = {
      ascii: fonts.ascii ?? own.ascii ?? null,
      highAnsi: fonts.highAnsi ?? own.highAnsi ?? null,
      eastAsia: fonts.eastAsia ?? own.eastAsia ?? null,
      complexScript:
        fonts.complexScript ?? (format.rtl || format.cs ? run.fontFamilyCs : null) ?? null,
    };
    yield* textFontDemand(text, {
      ...format,
      langEastAsia: run.langEastAsia,
      fontSlots: { direct },
    });
  }
}

/**
 * The paragraph's list label and its mark need fonts, too. Runs that name no font take the
 * paragraph's.
 */
export function* paragraphFontDemand(paragraph: Paragraph): FontDemand {
  const { numbering, paragraphMarkFontFacts: mark, defaultFontFamily } = paragraph;
  const defaults = [
    defaultFontFamily ?? undefined,
    paragraph.defaultFontFamilyEastAsia ?? undefined,
  ];
  yield { text: "", fontFamilies: defaults, bold: false, italic: false };
  if (mark) yield* textFontDemand("", mark);
  if (numbering) yield* textFontDemand(writtenText(numbering), numbering.fontFacts ?? numbering);
  for (const run of paragraph.runs) {
    for (const entry of runFontDemand(run)) {
      const { fontFamilies, latinFontFamily } = entry;
      yield {
        ...entry,
        fontFamilies: fontFamilies.some(Boolean) ? fontFamilies : defaults,
        latinFontFamily: latinFontFamily === null ? defaultFontFamily : latinFontFamily,
      };
    }
  }
}

/** The lines between the text and its notes are little texts, which need fonts as well. */
export function* noteSeparatorFontDemand(settings: NoteLayoutSettings): FontDemand {
  const stories = [
    settings.footnoteSeparatorStory,
    settings.footnoteContinuationSeparatorStory,
    settings.endnoteSeparatorStory,
    settings.endnoteContinuationSeparatorStory,
    settings.footnoteContinuationNoticeStory,
  ];
  for (const paragraph of stories.flatMap((story) => story ?? [])) {
    yield* paragraphFontDemand(paragraph);
  }
}
