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
  const exceeds = one > limit || other > limit || other > limit - one;
  return exceeds ? Math.min(limit + 1, Number.MAX_SAFE_INTEGER) : one + other;
}

/** The text as a JSON literal, quotes included. */
export function jsonStringBytes(text: string, limit = Number.MAX_SAFE_INTEGER): number {
  checkLimit(limit);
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

const nothing: JsonMeasure = { jsonBytes: 0, stringValueUtf8Bytes: 0 };

export function measureJsonValue(
  value: unknown,
  limit = Number.MAX_SAFE_INTEGER,
  inArray = false,
): JsonMeasure {
  checkLimit(limit);
  const plain = (bytes: number) => ({
    jsonBytes: saturatingAdd(0, bytes, limit),
    stringValueUtf8Bytes: 0,
  });
  switch (typeof value) {
    case "string":
      return {
        jsonBytes: jsonStringBytes(value, limit),
        stringValueUtf8Bytes: utf8ByteLength(value, limit),
      };
    case "boolean":
      return plain(value ? 4 : 5);
    case "number":
      return plain(JSON.stringify(value).length);
    case "bigint":
      throw new TypeError("BigInt values cannot be serialized to JSON");
    case "object":
      if (value === null) return plain(4);
      return Array.isArray(value) ? measureList(value, limit) : measureRecord(value, limit);
    default:
      return inArray ? plain(4) : nothing;
  }
}

function measureList(list: readonly unknown[], limit: number): JsonMeasure {
  let jsonBytes = saturatingAdd(0, 2, limit);
  let stringValueUtf8Bytes = 0;
  for (let at = 0; at < list.length && Math.min(jsonBytes, stringValueUtf8Bytes) <= limit; at++) {
    const element = measureJsonValue(list[at], limit, true);
    if (at > 0) jsonBytes = saturatingAdd(jsonBytes, 1, limit);
    jsonBytes = saturatingAdd(jsonBytes, element.jsonBytes, limit);
    stringValueUtf8Bytes = saturatingAdd(stringValueUtf8Bytes, element.stringValueUtf8Bytes, limit);
  }
  return { jsonBytes, stringValueUtf8Bytes };
}

function measureRecord(record: object, limit: number): JsonMeasure {
  let jsonBytes = saturatingAdd(0, 2, limit);
  let stringValueUtf8Bytes = 0;
  let isFirst = true;
  for (const [key, value] of Object.entries(record)) {
    if (Math.min(jsonBytes, stringValueUtf8Bytes) > limit) break;
    const entry = measureJsonValue(value, limit);
    if (entry.jsonBytes === 0) continue;
    // A comma before all but the first, and the colon.
    jsonBytes = saturatingAdd(jsonBytes, isFirst ? 1 : 2, limit);
    jsonBytes = saturatingAdd(jsonBytes, jsonStringBytes(key, limit), limit);
    jsonBytes = saturatingAdd(jsonBytes, entry.jsonBytes, limit);
    stringValueUtf8Bytes = saturatingAdd(stringValueUtf8Bytes, entry.stringValueUtf8Bytes, limit);
    isFirst = false;
  }
  return { jsonBytes, stringValueUtf8Bytes };
}
