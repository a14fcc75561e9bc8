// A formula may define orders, and its typesetter counts how many of them run, but not how
// much each writes: one that doubles its text fills the memory within thirty steps. Here
// what is written is counted as well.

import type { KatexOptions } from "katex";

/** Longer ones nobody reads. */
const MOST_WRITTEN = 20_000;
/** Stands before the formula, and so runs first. */
const BEGINNING = "\\@beginning ";

interface Token {
  readonly text: string;
}

/** What writes the text of each order in its place, as the typesetter hands it to them. */
interface Writer {
  readonly macros: { get(name: string): { readonly tokens?: readonly Token[] } | undefined };
  consumeArgs(...wanted: readonly unknown[]): readonly (readonly Token[])[];
}

function countWritten(given: object): string {
  const writer = given as Writer;
  const { macros } = writer;
  const find = macros.get.bind(macros);
  const take = writer.consumeArgs.bind(writer);
  let text: readonly Token[] = [];
  let written = 0;
  macros.get = (name) => {
    const order = find(name);
    text = order?.tokens ?? [];
    return order;
  };
  writer.consumeArgs = (...wanted) => {
    const places = text.filter((token) => token.text === "#").length;
    written += text.length;
    const taken = take(...wanted);
    for (const { length } of taken) written += places * length;
    if (written > MOST_WRITTEN) throw new RangeError("The formula writes too much");
    return taken;
  };
  return "";
}

type Typeset = (formula: string, options: KatexOptions) => string;

/** Fails at a formula that grows beyond what anybody reads. */
export const limited =
  (typeset: Typeset): Typeset =>
  (formula, options) => {
    const macros = { ...options.macros, [BEGINNING.trim()]: countWritten };
    return typeset(BEGINNING + formula, { ...options, macros }).replace(BEGINNING, "");
  };
