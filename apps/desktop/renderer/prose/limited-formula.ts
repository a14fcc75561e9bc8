// A formula may define orders, and its typesetter counts how many of them run, but not how
// much each writes: one that doubles its text fills the memory within thirty steps. Here
// what is written is counted as well, and what is drawn of it: a message may hold thousands.

import type { KatexOptions } from "katex";

/** Longer ones nobody reads. */
const MOST_WRITTEN = 20_000;
/** What its own orders may write, and the markup that comes of it, by the length of the formula. */
const FREELY_WRITTEN = 500;
const WRITTEN_BY_EACH_SIGN = 10;
const FREE_MARKUP = 4000;
/** Those of chemists come to 200. */
const MARKUP_OF_EACH_SIGN = 250;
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

const countWritten = (most: number) => (given: object) => {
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
    if (written > most) throw new RangeError("The formula writes too much");
    return taken;
  };
  return "";
};

type Typeset = (formula: string, options: KatexOptions) => string;

/** Fails at a formula that grows beyond what anybody reads. */
export const limited =
  (typeset: Typeset): Typeset =>
  (formula, options) => {
    const { length } = formula;
    const most = Math.min(MOST_WRITTEN, FREELY_WRITTEN + WRITTEN_BY_EACH_SIGN * length);
    const macros = { ...options.macros, [BEGINNING.trim()]: countWritten(most) };
    const markup = typeset(BEGINNING + formula, { ...options, macros }).replace(BEGINNING, "");
    if (markup.length > FREE_MARKUP + MARKUP_OF_EACH_SIGN * length)
      throw new RangeError("The formula fills the page");
    return markup;
  };
