// Guide text over its base, as Japanese and Chinese texts use it to tell the reading.

import type { Run } from "@orvane/core/models/word-text";
import { child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import { halfPointsAttribute, propertyValue } from "../word-values.ts";
import { putGuideOver } from "./guide-text.ts";
import { ParagraphContent } from "./paragraph-content.ts";
// biome-ignore lint/suspicious/noImportCycles: ruby text has runs, which can hold ruby text
import { type RunPlace, type RunSetting, readRun } from "./run-reader.ts";

export function readRuby(element: XmlElement, place: RunPlace, setting: RunSetting): Run[] {
  const base = readPart(child(element, "w:rubyBase"), place, setting);
  const guide = readPart(child(element, "w:rt"), place, setting).filter(
    (run) => run.type === "text",
  );
  const properties = child(element, "w:rubyPr");
  return putGuideOver(base, guide, {
    fontSizePt: halfPointsAttribute(child(properties, "w:hps"), "w:val"),
    raisePt: halfPointsAttribute(child(properties, "w:hpsRaise"), "w:val"),
    align: propertyValue(properties, "w:rubyAlign"),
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
