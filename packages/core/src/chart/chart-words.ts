// Titles that a file leaves to the program that shows it are read in English, and said in the
// reader's language here.

import { englishWords, type PaintedWords } from "../painted-words.ts";
import type { AxisCommon } from "./axis-model.ts";
import type { ChartModel } from "./chart-model.ts";
import type { RichRun } from "./look-model.ts";

const titles = [
  "chartTitle",
  "axisTitle",
  "hundreds",
  "thousands",
  "millions",
  "billions",
  "trillions",
] as const;

/**
 * Returns a changed copy and leaves the given chart as it was. Only wordings that `automaticTexts`
 * lists are replaced, and they are recognised by their text alone.
 */
export function chartInWords(chart: ChartModel, words: PaintedWords): ChartModel {
  const automatic = new Map(
    titles
      .filter((title) => chart.automaticTexts?.includes(englishWords[title]))
      .map((title) => [englishWords[title], words[title]]),
  );
  const said = { ...chart, words };
  if (automatic.size === 0) return said;
  // The dot stops at line breaks, so each line is looked up whole and the breaks stay. A line with
  // anything more than the listed wording is left alone.
  const say = (title: string | undefined) =>
    title?.replace(/.+/g, (line) => automatic.get(line) ?? line);
  const sayRuns = (runs: readonly RichRun[] | undefined) =>
    runs?.map((run) => ({ ...run, text: say(run.text) ?? "" }));
  // Both forms of the title have to change, because the axis painter lays out the runs where there
  // are some and the plain title otherwise.
  const ofAxis = <Axis extends AxisCommon>(axis: Axis) => ({
    ...axis,
    title: say(axis.title),
    titleRichRuns: sayRuns(axis.titleRichRuns),
  });
  return {
    ...said,
    title: say(chart.title),
    valAxis: chart.valAxis && ofAxis(chart.valAxis),
    catAxis: chart.catAxis && ofAxis(chart.catAxis),
    secondaryValAxis: chart.secondaryValAxis && ofAxis(chart.secondaryValAxis),
    secondaryCatAxis: chart.secondaryCatAxis && ofAxis(chart.secondaryCatAxis),
  };
}
