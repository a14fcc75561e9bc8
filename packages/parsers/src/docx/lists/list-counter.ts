// Counts the paragraphs of lists in the order in which they are read, and writes their
// labels. Each story that counts on its own has a counter of its own.

import { getOrMake } from "@orvane/core/get-or-make";
import { customNumberFormat } from "@orvane/core/numerals/custom-number-format";
import { formatNumber } from "@orvane/core/numerals/number-formats";
import { ParserLimitError } from "../../package/parser-limits.ts";
import type { List, ListLevel } from "./numberings.ts";

const MOST_LABEL_BYTES = 64 * 1024 * 1024;

export interface ListLabel {
  readonly text: string;
  /** Where it differs, because paragraphs before it were deleted under tracked changes. */
  readonly textWithoutDeleted: string | undefined;
}

export class ListCounter {
  readonly #all = new Counts();
  /** They part where the first paragraph of a list was deleted. */
  #withoutDeleted: Counts | undefined;
  #labelBytes = 0;

  /** The label of the next paragraph on the level. One that isn't counted repeats the last. */
  nextLabel(
    list: List,
    index: number,
    isCounted: boolean,
    /** That of the paragraph, for numbers in words. */
    language?: string,
  ): ListLabel {
    if (!isCounted) this.#withoutDeleted ??= this.#all.copy();
    const text = this.#all.next(list, index, language);
    const other = this.#withoutDeleted?.[isCounted ? "next" : "last"](list, index, language);
    const textWithoutDeleted = other === text ? undefined : other;
    this.#labelBytes += 2 * (text.length + (textWithoutDeleted?.length ?? 0));
    if (this.#labelBytes > MOST_LABEL_BYTES) {
      throw new ParserLimitError("numbering-marker:bytes", MOST_LABEL_BYTES, this.#labelBytes);
    }
    return { text, textWithoutDeleted };
  }
}

class Counts {
  /** The last number given, by definition and level. */
  readonly #numbers = new Map<string, (number | undefined)[]>();
  readonly #begun = new Set<number>();

  copy(): Counts {
    const copy = new Counts();
    for (const [id, numbers] of this.#numbers) copy.#numbers.set(id, [...numbers]);
    for (const id of this.#begun) copy.#begun.add(id);
    return copy;
  }

  next(list: List, index: number, language: string | undefined): string {
    const counts = getOrMake(this.#numbers, list.definitionId, () => []);
    if (!this.#begun.has(list.id)) {
      this.#begun.add(list.id);
      // Levels above the paragraph's own have no paragraph here that could take their start. Many
      // programs write the usual start for all levels of a list that lies in another one.
      for (const [level, start] of list.startOverrides)
        if (level >= index) counts[level] = undefined;
        else if (start !== list.levels.get(level)?.start) counts[level] = start;
    }
    // A level that was passed over has used its first number: 2.1.1 is followed by 2.2.
    for (let above = 0; above < index; above++) counts[above] ??= startOf(list, above);
    const last = counts[index];
    counts[index] = last === undefined ? startOf(list, index) : last + 1;
    for (let deeper = index + 1; deeper < counts.length; deeper++) {
      const { restartsAfter = deeper } = list.levels.get(deeper) ?? {};
      if (index < restartsAfter) counts[deeper] = undefined;
    }
    return this.last(list, index, language);
  }

  /** The label that was given last. */
  last(list: List, index: number, language: string | undefined): string {
    const level = list.levels.get(index);
    const counts = this.#numbers.get(list.definitionId) ?? [];
    return level ? writeLabel(list, level, counts, language) : "";
  }
}

function startOf({ startOverrides, levels }: List, index: number): number {
  return startOverrides.get(index) ?? levels.get(index)?.start ?? 1;
}

function writeLabel(
  list: List,
  level: ListLevel,
  counts: readonly (number | undefined)[],
  language: string | undefined,
): string {
  if (level.format === "bullet") return level.text;
  return level.text.replace(/%([1-9])/g, (_reference, digit: string) => {
    const index = Number(digit) - 1;
    const shown = list.levels.get(index);
    if (!shown || shown.format === "bullet") return "";
    const number = counts[index] ?? startOf(list, index);
    // "Section 1.01" keeps its zero.
    if (level.isLegal && !/^(?:none|decimalZero)$/.test(shown.format)) return formatNumber(number);
    return shown.format === "custom" && shown.customFormat
      ? customNumberFormat(number, shown.customFormat)
      : formatNumber(number, shown.format, language);
  });
}
