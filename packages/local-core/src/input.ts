// Pages are trusted with their texts, not with their shapes: each argument is
// read once, here.

import { nameFrom } from "@orvane/protocol/names";
import { isRecord, type RawRecord } from "@orvane/protocol/raw-record";
import { fail } from "./failure.ts";

export type Arguments = RawRecord;

/** The fields that a table names, none of whose values has been looked at yet. */
export type Unchecked<Fields> = { readonly [Name in keyof Fields]?: unknown };

export function text<Fields extends object>(args: Fields, name: keyof Fields & string): string {
  const value = args[name];
  if (typeof value !== "string") fail("validation", "invalid_argument", `${name} must be a text`);
  return value;
}

export function optionalText<Fields extends object>(
  args: Fields,
  name: keyof Fields & string,
): string | null {
  const value = args[name];
  return typeof value === "string" ? value : null;
}

export function requiredName<Fields extends object>(
  args: Fields,
  name: keyof Fields & string,
  length: number,
): string {
  const value = nameFrom(text(args, name), length);
  if (value === "") fail("validation", "invalid_argument", `${name} must not be empty`);
  return value;
}

/** A name as it is kept; empty where none is given. */
export function optionalName<Fields extends object>(
  args: Fields,
  name: keyof Fields & string,
  length: number,
): string {
  return nameFrom(optionalText(args, name) ?? "", length);
}

export function flag<Fields extends object>(
  args: Fields,
  name: keyof Fields & string,
): boolean | undefined {
  const value = args[name];
  return typeof value === "boolean" ? value : undefined;
}

export function wholeNumber<Fields extends object>(
  args: Fields,
  name: keyof Fields & string,
): number | null {
  const value = args[name];
  return Number.isSafeInteger(value) ? (value as number) : null;
}

export function texts<Fields extends object>(args: Fields, name: keyof Fields & string): string[] {
  const value = args[name];
  return Array.isArray(value) ? value.filter((entry) => typeof entry === "string") : [];
}

export function record(value: unknown): Arguments {
  return isRecord(value) ? value : {};
}
