// A chart in words: its title, and the numbers that it draws as a table.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { formatNumberText } from "@orvane/core/excel-number-format/format-number";
import { escapeMarkdown, markdownTable } from "./markdown-text.ts";

/** If a chart goes on beyond, the first points tell enough. */
const MOST_POINTS = 200;

export function chartText({ title, categories, series }: ChartModel): string {
  const head = `[Chart${title ? `: ${escapeMarkdown(title.replace(/\s+/g, " ").trim())}` : ""}]`;
  const names = series.find((one) => one.categories)?.categories ?? categories;
  const count = series.reduce((most, { values }) => Math.max(most, values.length), 0);
  if (count === 0) return head;
  const rows = Array.from({ length: Math.min(count, MOST_POINTS) }, (_, point) => [
    escapeMarkdown(names[point] ?? String(point + 1)),
    ...series.map(({ values, valFormatCode }) => {
      const value = values[point];
      return typeof value === "number" ? formatNumberText(value, valFormatCode, false, "en") : "";
    }),
  ]);
  const columns = ["", ...series.map(({ name = "" }) => escapeMarkdown(name))];
  const rest = count > MOST_POINTS ? `\n\n(${count - MOST_POINTS} more points)` : "";
  return `${head}\n\n${markdownTable([columns, ...rows], columns.length)}${rest}`;
}
