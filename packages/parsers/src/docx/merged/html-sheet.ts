// The style sheets of a merged web page. Marks are found by their names, classes and identities,
// and by the marks around them; rules that ask for more are left out.

import { getOrMake } from "@orvane/core/get-or-make";
import { readStyleText, type StyleText } from "../../vml/style-text.ts";

export interface MarkNames {
  readonly name: string;
  readonly id?: string | undefined;
  readonly classes: readonly string[];
}

interface Rule {
  /** The last one is the mark itself; those before it lie around it. */
  readonly steps: readonly MarkNames[];
  readonly weight: number;
  /** Of rules with the same weight, the last one counts. */
  readonly order: number;
  readonly style: StyleText;
}

/** Of all marks with all rules; whoever writes more is after something else than a page. */
const MOST_COMPARISONS = 5_000_000;

export class HtmlSheet {
  /** By what the mark itself is asked for. */
  readonly #rules = new Map<string, Rule[]>();
  #ruleCount = 0;
  #comparisons = 0;

  add(sheet: string): void {
    const text = sheet.toLowerCase().replace(/<!--|-->|\/\*[\s\S]*?(?:\*\/|$)/g, " ");
    for (let at = 0; ; ) {
      const open = text.indexOf("{", at);
      if (open < 0) return;
      const written = text.slice(at, open);
      const before = Math.max(written.lastIndexOf(";"), written.lastIndexOf("}"));
      const selectors = written.slice(before + 1).trim();
      // Rules for all paper and screens hold here, those for some widths don't.
      if (/^@media[^(]*$/.test(selectors)) at = open + 1;
      else if (selectors.startsWith("@")) at = endOfBlock(text, open);
      else {
        const close = text.indexOf("}", open);
        at = close < 0 ? text.length : close;
        this.#addRule(selectors, readDeclarations(text.slice(open + 1, at)));
      }
    }
  }

  #addRule(selectors: string, style: StyleText): void {
    for (const selector of selectors.split(",")) {
      const steps = selector.replaceAll(">", " ").trim().split(/\s+/).map(readStep);
      const own = steps.at(-1);
      if (!own || steps.includes(undefined)) continue;
      const known = steps.filter((step) => step !== undefined);
      const weight = known.reduce((sum, step) => sum + weightOf(step), 0);
      const rules = getOrMake(this.#rules, keysOf(own)[0]!, () => []);
      rules.push({ steps: known, weight, order: this.#ruleCount, style });
      this.#ruleCount += 1;
    }
  }

  /** `around`: the open marks, from the outermost one. */
  styleOf(mark: MarkNames, around: readonly MarkNames[]): StyleText {
    if (this.#rules.size === 0 || this.#comparisons > MOST_COMPARISONS) return new Map();
    const found = [...keysOf(mark), "*"]
      .flatMap((key) => this.#rules.get(key) ?? [])
      .filter((rule) => this.#holds(rule, mark, around))
      .sort((one, other) => one.weight - other.weight || one.order - other.order);
    return cascade(found.map(({ style }) => style));
  }

  #holds({ steps }: Rule, mark: MarkNames, around: readonly MarkNames[]): boolean {
    this.#comparisons += 1;
    if (!fits(mark, steps.at(-1)!)) return false;
    let left = steps.length - 1;
    for (let at = around.length - 1; at >= 0 && left > 0; at--) {
      this.#comparisons += 1;
      if (fits(around[at]!, steps[left - 1]!)) left -= 1;
    }
    return left === 0;
  }
}

const shorthands = ["background", "border", "font", "margin", "padding", "text-decoration"];
const properties: ReadonlySet<string> = new Set([
  ...shorthands,
  ..."background-color break-before color direction display font-family font-size".split(" "),
  ..."font-style font-weight height line-height margin-bottom margin-left margin-right".split(" "),
  ..."list-style list-style-type margin-top page-break-before text-align".split(" "),
  ..."text-decoration-line text-indent".split(" "),
  ..."vertical-align white-space width border-top border-right border-bottom".split(" "),
  ..."border-width border-style border-color break-after page-break-after".split(" "),
  ..."font-variant text-transform".split(" "),
  ..."border-left padding-top padding-right padding-bottom padding-left".split(" "),
]);

/** Of what merged pages can show. */
export function readDeclarations(text: string): StyleText {
  const declared = readStyleText(text.toLowerCase().replace(/!\s*important/g, ""));
  return new Map([...declared].filter(([name]) => properties.has(name)));
}

/** The later ones count. What is said of all sides also replaces what was said of one. */
export function cascade(styles: readonly StyleText[]): StyleText {
  const result = new Map<string, string>();
  for (const [name, value] of styles.flatMap((style) => [...style])) {
    if (shorthands.includes(name))
      for (const known of result.keys()) if (known.startsWith(`${name}-`)) result.delete(known);
    result.set(name, value);
  }
  return result;
}

function readStep(written: string): MarkNames | undefined {
  const [whole, name = "", rest = ""] =
    /^([a-z][a-z\d]*|\*)?((?:[.#][\w-]+)*)(?::link)?$/.exec(written) ?? [];
  if (!whole) return undefined;
  const names = rest.match(/[.#][\w-]+/g) ?? [];
  return {
    name: name === "*" ? "" : name,
    id: names.find((one) => one.startsWith("#"))?.slice(1),
    classes: names.flatMap((one) => (one.startsWith(".") ? one.slice(1) : [])),
  };
}

/** The rarest first. */
function keysOf({ name, id, classes }: MarkNames): readonly string[] {
  return [...(id ? [`#${id}`] : []), ...classes.map((one) => `.${one}`), name || "*"];
}

function weightOf({ name, id, classes }: MarkNames): number {
  return (id ? 1_000_000 : 0) + classes.length * 1000 + (name ? 1 : 0);
}

function fits(mark: MarkNames, { name, id, classes }: MarkNames): boolean {
  return (
    (!name || name === mark.name) &&
    (!id || id === mark.id) &&
    classes.every((one) => mark.classes.includes(one))
  );
}

function endOfBlock(text: string, open: number): number {
  const sign = /[{}]/g;
  sign.lastIndex = open;
  let depth = 0;
  for (let found = sign.exec(text); found; found = sign.exec(text)) {
    depth += found[0] === "{" ? 1 : -1;
    if (depth === 0) return sign.lastIndex;
  }
  return text.length;
}
