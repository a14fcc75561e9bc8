// Puts guide text over the runs that it tells the reading of.

import type { Ruby, RubyGuideRun, Run, TextRun } from "@orvane/core/models/word-text";

interface GuideFacts {
  readonly fontSizePt: number | undefined;
  readonly raisePt: number | undefined;
  readonly align: string | undefined;
}

const USUAL_GUIDE_SIZE = 5;

/** The runs of the base; the first one carries the guide text for all of them. */
export function putGuideOver(
  base: readonly Run[],
  guide: readonly TextRun[],
  { fontSizePt, raisePt, align }: GuideFacts,
): Run[] {
  // Guide runs are joined without a space, so "to" and "kyo" read "tokyo".
  const ruby: Ruby = {
    text: guide.map(({ text }) => text).join(""),
    fontSizePt: fontSizePt ?? guide[0]?.fontSize ?? USUAL_GUIDE_SIZE,
    hpsRaisePt: raisePt,
    align,
  };
  const guideRuns = guide.map(guideRunOf);
  // This is -1 when no text run exists, which is harmless: the map below then returns each run as
  // it came.
  const first = base.findIndex((run) => run.type === "text");
  return base.map((run, index) => {
    // An empty guide leaves the base unmarked, and pictures or breaks between its letters stay
    // untouched.
    if (run.type !== "text" || ruby.text === "") return run;
    // Later text runs only say that they belong to the first, so the guide isn't set twice.
    if (index > first) return { ...run, __rubyBaseContinuation: true };
    const typography = { ...run.__typographyAcquisition, ruby: { guideRuns, align } };
    return { ...run, ruby, __typographyAcquisition: typography };
  });
}

/**
 * A script without a font of its own takes the ascii one, which is null when none is stated.
 */
function guideRunOf({
  text,
  fontFamily: ascii = null,
  fontFamilyHighAnsi,
  fontFamilyEastAsia,
  fontFamilyCs,
  ...format
}: TextRun): RubyGuideRun {
  const { bold, italic, boldCs, italicCs, rtl, cs, fontHint } = format;
  return {
    text,
    fonts: {
      ascii,
      highAnsi: fontFamilyHighAnsi ?? ascii,
      eastAsia: fontFamilyEastAsia ?? ascii,
      complexScript: fontFamilyCs ?? ascii,
    },
    bold,
    italic,
    boldCs,
    italicCs,
    rtl,
    cs,
    fontHint,
  };
}
