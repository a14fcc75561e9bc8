// The faces that a slide's text asks for, each with the text that it is to draw. They are
// looked for on the machine and in the font sources before the slide is painted.

import type { SlideParagraph, SlideTextRun, TextBody } from "@orvane/core/models/slide";
import { autonumberLabel } from "@orvane/core/numerals/autonumber-label";
import { slideFieldText } from "../font-display-text.ts";

export interface DemandedFace {
  /** The family as the deck writes it. Text without one has the theme's. */
  readonly family: string | undefined;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly text: string;
}

type FontMembers = Partial<Omit<SlideTextRun, "type" | "text">>;

export function* slideDemandedFaces(
  bodies: Iterable<TextBody>,
  slideNumber?: number,
): Generator<DemandedFace> {
  for (const { paragraphs } of bodies) {
    for (const paragraph of paragraphs) {
      const { defFontFamily, defBold = false, defItalic = false } = paragraph;
      const facesOf = (look: FontMembers, text: string): DemandedFace[] => {
        const { fontFamily = defFontFamily, bold = defBold, italic = defItalic } = look;
        const others = [look.fontFamilyEa, look.fontFamilyCs, look.fontFamilySym];
        const families = [fontFamily, ...others.filter((family) => family !== undefined)];
        return families.map((family) => ({ family, bold, italic, text }));
      };
      for (const run of paragraph.runs) {
        if (run.type === "text") yield* facesOf(run, slideFieldText(run, slideNumber));
        else if (run.type === "break") yield* facesOf(run, "");
        else yield* facesOf({}, run.fallbackText ?? "");
      }
      if (paragraph.endRunProperties) yield* facesOf(paragraph.endRunProperties, "");
      yield* bulletFace(paragraph);
    }
  }
}

function* bulletFace({ bullet, runs, defFontFamily }: SlideParagraph): Generator<DemandedFace> {
  if (bullet.type !== "char" && bullet.type !== "autoNum") return;
  const firstRun = runs.find((run) => run.type === "text");
  const family = bullet.fontFamily ?? firstRun?.fontFamily ?? defFontFamily;
  const text =
    bullet.type === "char" ? bullet.char : autonumberLabel(bullet.startAt ?? 1, bullet.numType);
  yield { family, bold: false, italic: false, text };
}
