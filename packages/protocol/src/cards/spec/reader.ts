// Reads the plain values of a card, and keeps the problems that it meets. A problem
// names the place of the value, so that whoever wrote the card can find it.

import { isRecord } from "../../raw-record.ts";
import { checkExpressionNames, templatesIn } from "../expression/evaluate.ts";
import { UI_LIMITS, UI_TONES, type UiOption, type UiTone } from "./nodes.ts";

/**
 * Gives back the entry of the list and not the input, so the result has the narrow type of the
 * known values. The comparison is strict: "2" doesn't match 2.
 */
export function oneOf<const Value>(values: readonly Value[], value: unknown): Value | undefined {
  return values.find((known) => known === value);
}

/**
 * One reader gathers the problems of many calls in `errors`. Set `names` before reading texts,
 * expressions or binds: while it is empty, bind refuses every name.
 */
export class ValueReader {
  readonly errors: string[] = [];
  /** The state names that the card declares. */
  names: readonly string[] = [];

  /**
   * Returns undefined so that a caller can report and give up in one expression, or put its own
   * fallback behind `??`.
   */
  report(problem: string): undefined {
    this.errors.push(problem);
  }

  /** A faulty text reads as the empty one. */
  text(value: unknown, path: string): string {
    if (typeof value === "number") return String(value);
    if (typeof value !== "string") return this.report(`${path} must be text`) ?? "";
    // Remembering the count lets the loop report every faulty template before the text is given
    // up. If there were 2 problems and both templates of a text fail, there are 4 now, and the
    // whole text reads as "".
    const before = this.errors.length;
    for (const { expression } of templatesIn(value)) {
      const reason = checkExpressionNames(expression, this.names);
      if (reason) this.report(`${path} {{${expression}}}: ${reason}`);
    }
    return this.errors.length === before ? value : "";
  }

  optionalText(value: unknown, path: string): string | undefined {
    return value === undefined ? undefined : this.text(value, path);
  }

  /**
   * An unknown tone is dropped without a problem, unlike most other faulty values here.
   */
  tone(value: unknown): UiTone | undefined {
    return oneOf(UI_TONES, value);
  }

  /**
   * `moreNames` are allowed for this one expression only, beside the declared state names.
   */
  expression(value: unknown, path: string, ...moreNames: string[]): string | undefined {
    if (typeof value !== "string") return this.report(`${path} must be an expression string`);
    const reason = checkExpressionNames(value, [...this.names, ...moreNames]);
    return reason ? this.report(`${path}: ${reason}`) : value;
  }

  optionalExpression(value: unknown, path: string): string | undefined {
    return value === undefined ? undefined : this.expression(value, path);
  }

  numberOrExpression(value: unknown, path: string): number | string | undefined {
    if (typeof value === "string") return this.expression(value, path);
    // Number.isFinite converts nothing, so null, NaN and the infinities are all reported.
    return Number.isFinite(value)
      ? (value as number)
      : this.report(`${path} must be a number or an expression`);
  }

  number(value: unknown, path: string): number | undefined {
    return Number.isFinite(value) ? (value as number) : this.report(`${path} must be a number`);
  }

  optionalNumber(value: unknown, path: string): number | undefined {
    return value === undefined ? undefined : this.number(value, path);
  }

  bind(value: unknown, path: string): string {
    if (typeof value === "string" && this.names.includes(value)) return value;
    this.report(`${path} must name a declared state value (declare it in ui.state)`);
    return "";
  }

  options(value: unknown, path: string): readonly UiOption[] {
    if (!Array.isArray(value) || value.length === 0)
      return this.report(`${path} must be a non-empty list`) ?? [];
    // Entries past the limit are cut before reading, so their faults aren't reported. `index`
    // still counts the entries as they were sent, even after a faulty one was dropped.
    return value.slice(0, UI_LIMITS.options).flatMap((entry: unknown, index): UiOption[] => {
      const place = `${path}[${index}]`;
      const given = isRecord(entry) ? entry : { label: entry };
      // Value and label stand in for each other: "A" becomes label "A" with value "A", and {
      // value: true } gets "true" for both.
      const written = given.value ?? given.label;
      const value = typeof written === "boolean" ? String(written) : written;
      const label = given.label ?? value;
      // A label with a faulty template is reported and becomes empty, but its option stays in the
      // list.
      if (isPlain(value) && isPlain(label))
        return [{ label: this.text(label, place), value: String(value) }];
      this.report(`${place} must be text or { label, value }`);
      return [];
    });
  }
}

function isPlain(value: unknown): value is string | number {
  return typeof value === "string" || typeof value === "number";
}
