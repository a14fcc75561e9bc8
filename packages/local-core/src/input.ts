// Of what was asked, only fields arrive that are what the protocol's types say. Whoever
// answers says here which of them there have to be.

import { nameFrom } from "@orvane/protocol/names";
import { isRecord, type RawRecord } from "@orvane/protocol/raw-record";
import { readAsked } from "@orvane/protocol/reading";
import { fail } from "./failure.ts";

export type Arguments = RawRecord;

/** The fields that a table names, as far as they were given. */
export type Given<Fields> = { readonly [Name in keyof Fields]?: Fields[Name] };

type NameIn<Fields> = keyof Fields & string;

/** What an operation or a route is given. */
export const readInput = (name: string, part: "params" | "query" | "body", asked: unknown) =>
  readAsked(name, part, asked, (field) =>
    fail("validation", "invalid_argument", `${field} is not what ${name} takes`),
  );

export function text<Fields>(args: Fields, name: NameIn<Fields>): string {
  const value = args[name];
  if (typeof value !== "string") fail("validation", "invalid_argument", `${name} must be a text`);
  return value;
}

export function optionalText<Fields>(args: Fields, name: NameIn<Fields>): string | null {
  const value = args[name];
  return typeof value === "string" ? value : null;
}

export function requiredName<Fields>(args: Fields, name: NameIn<Fields>, length: number): string {
  const value = nameFrom(text(args, name), length);
  if (value === "") fail("validation", "invalid_argument", `${name} must not be empty`);
  return value;
}

/** A name as it is kept; empty where none is given. */
export function optionalName<Fields>(args: Fields, name: NameIn<Fields>, length: number): string {
  return nameFrom(optionalText(args, name) ?? "", length);
}

export function flag<Fields>(args: Fields, name: NameIn<Fields>): boolean | undefined {
  const value = args[name];
  return typeof value === "boolean" ? value : undefined;
}

export function wholeNumber<Fields>(args: Fields, name: NameIn<Fields>): number | null {
  const value = args[name];
  return Number.isSafeInteger(value) ? (value as number) : null;
}

export function texts<Fields>(args: Fields, name: NameIn<Fields>): string[] {
  const value = args[name];
  return Array.isArray(value) ? value.filter((entry) => typeof entry === "string") : [];
}

export function record(value: unknown): Arguments {
  return isRecord(value) ? value : {};
}
