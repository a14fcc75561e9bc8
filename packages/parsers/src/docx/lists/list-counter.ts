// Counts the paragraphs of lists in the order in which they are read, and writes their
// labels. Each story that counts on its own has a counter of its own.

import { customNumberFormat } from "@orvane/core/numerals/custom-number-format";
import { formatNumber } from "@orvane/core/numerals/number-formats";
import { ParserLimitError } from "../../package/parser-limits.ts";
import type { List, ListLevel } from "./numberings.ts";

const MOST_LABEL_BYTES = 64 * 1024 * 1024;

export class ListCounter {
  /** The last number given, by definition and level. */
  readonly #counts = new Map<string, (number | undefined)[]>();
  readonly #begun = new Set<number>();
  #labelBytes = 0;

  /** The label of the next paragraph on the level. */
  nextLabel(list: List, index: number): string {
    const counts = this.#counts.get(list.definitionId) ?? [];
    this.#counts.set(list.definitionId, counts);
    if (!this.#begun.has(list.id)) {
      this.#begun.add(list.id);
      // Levels above the paragraph's own have no paragraph here that could take their start.
      for (const [level, start] of list.startOverrides)
        counts[level] = level < index ? start : undefined;
    }
    const last = counts[index];
    counts[index] = last === undefined ? startOf(list, index) : last + 1;
    for (let deeper = index + 1; deeper < counts.length; deeper++) {
      const { restartsAfter = deeper } = list.levels.get(deeper) ?? {};
      if (index < restartsAfter) counts[deeper] = undefined;
    }
    const level = list.levels.get(index);
    const label = level ? writeLabel(list, level, counts) : "";
    this.#labelBytes += 2 * label.length;
    if (this.#labelBytes > MOST_LABEL_BYTES) {
      throw new ParserLimitError("numbering-marker:bytes", MOST_LABEL_BYTES, this.#labelBytes);
    }
    return label;
  }
}

function startOf({ startOverrides, levels }: List, index: number): number {
  return startOverrides.get(index) ?? levels.get(index)?.start ?? 1;
}

function writeLabel(list: List, level: ListLevel, counts: readonly (number | undefined)[]): string {
  if (level.format === "bullet") return level.text;
  return level.text.replace(/%([1-9])/g, (_reference, digit: string) => {
    const index = Number(digit) - 1;
    const shown = list.levels.get(index);
    if (!shown || shown.format === "bullet") return "";
    // The chapter of a level above may be typed by hand: its number is the stated start.
    const number = counts[index] ?? startOf(list, index);
    if (level.isLegal && shown.format !== "none") return formatNumber(number);
    return shown.format === "custom" && shown.customFormat
      ? customNumberFormat(number, shown.customFormat)
      : formatNumber(number, shown.format);
  });
}
