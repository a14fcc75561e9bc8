// Guide text over its base, as Japanese and Chinese texts use it to tell the reading.

import type { Ruby, RubyGuideRun, Run } from "@orvane/core/models/word-text";
import { child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import { halfPointsAttribute, propertyValue } from "../word-values.ts";
import { ParagraphContent } from "./paragraph-content.ts";
import { type RunPlace, type RunSetting, readRun } from "./run-reader.ts";

/** The runs of the base; the first one carries the guide text for all of them. */
export function readRuby(element: XmlElement, place: RunPlace, setting: RunSetting): Run[] {
  const base = readPart(child(element, "w:rubyBase"), place, setting);
  const guide = readPart(child(element, "w:rt"), place, setting).filter(
    (run) => run.type === "text",
  );
  const properties = child(element, "w:rubyPr");
  const align = propertyValue(properties, "w:rubyAlign");
  const ruby: Ruby = {
    text: guide.map(({ text }) => text).join(""),
    fontSizePt: halfPointsAttribute(child(properties, "w:hps"), "w:val") ?? guide[0]?.fontSize ?? 5,
    hpsRaisePt: halfPointsAttribute(child(properties, "w:hpsRaise"), "w:val"),
    align,
  };
  const guideRuns = guide.map(
    ({ text, fontFamily, fontFamilyHighAnsi, fontFamilyEastAsia, fontFamilyCs, ...format }) => {
      const { bold, italic, boldCs, italicCs, rtl, cs, fontHint } = format;
      const ascii = fontFamily ?? null;
      const run: RubyGuideRun = {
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
      return run;
    },
  );
  const first = base.findIndex((run) => run.type === "text");
  return base.map((run, index) => {
    if (run.type !== "text" || ruby.text === "") return run;
    if (index > first) return { ...run, __rubyBaseContinuation: true };
    const typography = { ...run.__typographyAcquisition, ruby: { guideRuns, align } };
    return { ...run, ruby, __typographyAcquisition: typography };
  });
}

function readPart(
  part: XmlElement | undefined,
  place: RunPlace,
  setting: RunSetting,
): readonly Run[] {
  const content = new ParagraphContent();
  for (const run of childrenOf(part, "w:r")) readRun(run, { ...place, content }, setting);
  return content.runs;
}
