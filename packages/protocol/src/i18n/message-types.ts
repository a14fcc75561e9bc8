// What the compiler knows of a catalog: which texts there are, and what each is given.

import type { MessageValues } from "./messages.ts";

/** The values that "{name}" and "{count, plural, …}" in a message stand for. */
export type ValueNames<Message extends string> = Message extends `${infer Before}{${infer Rest}`
  ? (Before extends `${string}${"one" | "other"} ` ? never : NameAtStart<Rest>) | ValueNames<Rest>
  : never;

type NameAtStart<Rest extends string> = Rest extends `${infer Inside}}${string}`
  ? Inside extends `${infer Name},${string}`
    ? Word<Name>
    : Word<Inside>
  : never;

type Word<Name extends string> = Name extends `${string}${" " | "#"}${string}` ? never : Name;

/** What `t(key, …)` takes behind the key. */
export type ValuesFor<Names extends string> = [Names] extends [never]
  ? [values?: Readonly<Record<string, never>>]
  : [values: Readonly<Record<Names, MessageValues[string]>>];

/** A text for each key of the English catalog, with the same values in it. */
export type TranslationOf<English extends Readonly<Record<string, string>>> = {
  readonly [Key in keyof English]: Holding<ValueNames<English[Key]>>;
};

type Holding<Names extends string> = [Names] extends [never]
  ? string
  : (Names extends string ? (held: `${string}{${Names}${string}`) => void : never) extends (
        held: infer All extends string,
      ) => void
    ? All
    : never;

/** What stands behind `Start` in the keys that begin with it. */
export type RestOf<Key extends string, Start extends string> = Key extends `${Start}${infer Rest}`
  ? Rest
  : never;

/** Texts that are given nothing. */
export type PlainKeyOf<English extends Readonly<Record<string, string>>> = {
  [Key in keyof English & string]: [ValueNames<English[Key]>] extends [never] ? Key : never;
}[keyof English & string];
