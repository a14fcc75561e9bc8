// How many bytes a value takes as JSON, found without writing it. Both counts stop just
// above the limit, and with them the walk. Values are plain data without cycles.

import { isCount } from "../errors/record-checks.ts";
import { utf8ByteLength } from "../text/text-measures.ts";

export interface JsonMeasure {
  readonly jsonBytes: number;
  /** UTF-8 bytes of all texts; keys do not count. */
  readonly stringValueUtf8Bytes: number;
}

function checkCount(value: number, label: string): void {
  if (!isCount(value)) throw new Error(`${label} must be a non-negative safe integer`);
}

function checkLimit(limit: number): void {
  checkCount(limit, "resource measurement limit");
}

/** The sum, or one more than the limit when it is passed. */
export function saturatingAdd(one: number, other: number, limit: number): number {
  checkCount(one, "resource measurement");
  checkCount(other, "resource measurement");
  checkLimit(limit);
  return sumWithin(one, other, limit);
}

function sumWithin(one: number, other: number, limit: number): number {
  const exceeds = one > limit || other > limit || other > limit - one;
  return exceeds ? Math.min(limit + 1, Number.MAX_SAFE_INTEGER) : one + other;
}

/** The text as a JSON literal, quotes included. */
function jsonStringBytes(text: string, limit = Number.MAX_SAFE_INTEGER): number {
  let bytes = 2;
  for (let at = 0; at < text.length && bytes <= limit; at++) {
    const unit = text.charCodeAt(at);
    if (unit === 0x22 || unit === 0x5c) bytes += 2;
    else if (unit < 0x20) bytes += shortEscapes.has(unit) ? 2 : 6;
    else if (unit < 0x80) bytes += 1;
    else if (unit < 0x800) bytes += 2;
    else if (unit < 0xd800 || unit > 0xdfff) bytes += 3;
    else if (isPairAt(text, at)) {
      bytes += 4;
      at++;
    } else bytes += 6;
  }
  return Math.min(bytes, limit + 1);
}

/** Backspace, tab, line feed, form feed and carriage return. */
const shortEscapes: ReadonlySet<number> = new Set([8, 9, 10, 12, 13]);

function isPairAt(text: string, at: number): boolean {
  const [high, low] = [text.charCodeAt(at), text.charCodeAt(at + 1)];
  return high < 0xdc00 && low >= 0xdc00 && low <= 0xdfff;
}

export function measureJsonValue(value: unknown, limit = Number.MAX_SAFE_INTEGER): JsonMeasure {
  checkLimit(limit);
  const meter = new JsonMeter(limit);
  if (isWritten(value)) meter.add(value);
  return meter;
}

function isWritten(value: unknown): boolean {
  return value !== undefined && typeof value !== "function" && typeof value !== "symbol";
}

/** Sheets have a million values to measure, so one meter counts all that a value holds. */
class JsonMeter implements JsonMeasure {
  jsonBytes = 0;
  stringValueUtf8Bytes = 0;
  readonly #limit: number;

  constructor(limit: number) {
    this.#limit = limit;
  }

  /** What JSON leaves out is not given here. */
  add(value: unknown): void {
    switch (typeof value) {
      case "string":
        this.#addPlain(jsonStringBytes(value, this.#limit));
        this.stringValueUtf8Bytes = sumWithin(
          this.stringValueUtf8Bytes,
          utf8ByteLength(value, this.#limit),
          this.#limit,
        );
        break;
      case "boolean":
        this.#addPlain(value ? 4 : 5);
        break;
      case "number":
        this.#addPlain(numberBytes(value));
        break;
      case "bigint":
        throw new TypeError("BigInt values cannot be serialized to JSON");
      default:
        if (value === null) this.#addPlain(4);
        else if (Array.isArray(value)) this.#addList(value);
        else this.#addRecord(value as object);
    }
  }

  #addPlain(bytes: number): void {
    this.jsonBytes = sumWithin(this.jsonBytes, bytes, this.#limit);
  }

  get #isOver(): boolean {
    return Math.min(this.jsonBytes, this.stringValueUtf8Bytes) > this.#limit;
  }

  #addList(list: readonly unknown[]): void {
    this.#addPlain(2 + Math.max(0, list.length - 1));
    for (const element of list) {
      if (this.#isOver) break;
      if (isWritten(element)) this.add(element);
      else this.#addPlain(4);
    }
  }

  #addRecord(record: object): void {
    this.#addPlain(2);
    let isFirst = true;
    for (const key in record) {
      if (this.#isOver) break;
      const value = (record as Readonly<Record<string, unknown>>)[key];
      if (!isWritten(value)) continue;
      // A comma before all but the first, and the colon.
      this.#addPlain((isFirst ? 1 : 2) + jsonStringBytes(key));
      isFirst = false;
      this.add(value);
    }
  }
}

function numberBytes(value: number): number {
  if (!Number.isFinite(value)) return 4;
  // Negative zero is written without its sign, here and in JSON.
  return String(value).length;
}
