// Pages are trusted with their texts, not with their shapes: each argument is
// read once, here.

import { isRecord, type RawRecord } from "@orvane/protocol/raw-record";
import { fail } from "./failure.ts";

export type Arguments = RawRecord;

export function text(args: Arguments, name: string): string {
  const value = args[name];
  if (typeof value !== "string") fail("validation", "invalid_argument", `${name} must be a text`);
  return value;
}

export function optionalText(args: Arguments, name: string): string | null {
  const value = args[name];
  return typeof value === "string" ? value : null;
}

export function trimmedText(args: Arguments, name: string): string {
  const value = text(args, name).trim();
  if (value === "") fail("validation", "invalid_argument", `${name} must not be empty`);
  return value;
}

export function flag(args: Arguments, name: string): boolean | undefined {
  const value = args[name];
  return typeof value === "boolean" ? value : undefined;
}

export function wholeNumber(args: Arguments, name: string): number | null {
  const value = args[name];
  return Number.isSafeInteger(value) ? (value as number) : null;
}

export function texts(args: Arguments, name: string): string[] {
  const value = args[name];
  return Array.isArray(value) ? value.filter((entry) => typeof entry === "string") : [];
}

export function record(value: unknown): Arguments {
  return isRecord(value) ? value : {};
}
