// How much there is to draw in a picture of shapes (SVG). Such a picture may show a piece of
// itself again and again, and within that piece another one: a few hundred letters then ask for
// more shapes than any browser ever draws, and stop the page that holds the picture. So every
// shape is counted as often as it would be drawn.

/** Large maps and plans stay far below. */
const MOST_SHAPES = 1_000_000;
/** No program nests pieces like this. */
const MOST_DEPTH = 300;
/** A step of a filter changes every dot of what it is for, which takes as long as so many shapes. */
const STEP = 200;
/** Letters of what a document type declares by itself. */
const MOST_TYPES = 10_000;
/** Letters that short names of such a type stand for, all together. */
const MOST_NAMED = 10_000_000;

/** An element that has a name, with those in it that have none; or what a style sheet adds. */
interface Piece {
  shapes: number;
  /** "#logo" is an element, "logo" a class or kind of elements that rules are about. */
  readonly shows: string[];
  readonly inner: Piece[];
  weight: number | "weighed" | undefined;
}

const emptyPiece = (): Piece => ({ shapes: 0, shows: [], inner: [], weight: undefined });

/** Stands for rules that may be about every element. */
const ANY = "*";
const tagPart = /"[^"]*"|'[^']*'|[^"'<>]+/y;
const idOf = /\sid\s*=\s*(?:"([^"]*)"|'([^']*)')/;
const classesOf = /\sclass\s*=\s*(?:"([^"]*)"|'([^']*)')/;
const shownNames = /#[^"'()\s;,<>&]+/g;
const slowStyles = /\b(?:blur|drop-shadow)\(/g;
/** Others say more of the step that they stand in. */
const isStep = /^fe(?!(?:Func.|.*Light)$)/;
const isSlowStep = /^fe(?:GaussianBlur|DropShadow|Turbulence|.*Lighting)$/;
const takesTwo = /^fe(?:Blend|Composite|DisplacementMap)$/;
const takesNone = /^fe(?:Flood|Image|Turbulence)$/;
/** A blur takes as long as so many plain steps. */
const SLOW = 7;
const innerDrawings = /data:image\/svg\+xml([^,"']{0,200}),([^"')\s]*)/gi;
/** Such elements lead to others, or move them, and don't show them. */
const showsNoTarget = /^(?:a|animate\w*|set|discard|mpath)$/;
const target = /\s(?:xlink:)?href\s*=\s*["']#[^"']*/g;
/** A document type may give short names to markup, and attributes to elements that have none. */
const hiddenMarkup = /[<&%\\]|#[^"'\s]/;

/** Whoever draws it would never come to an end, or to all of the memory first. */
export function isHeavyDrawing(markup: string): boolean {
  return weightOf(markup) > MOST_SHAPES;
}

function weightOf(markup: string): number {
  const drawing = new Drawing(markup);
  return drawing.isHidden || drawing.isEndless ? Number.POSITIVE_INFINITY : drawing.weigh();
}

class Drawing {
  /** Something in it hides from a reader what a browser will draw. */
  isHidden = false;
  /** One of its filters takes longer than anybody waits. */
  isEndless = false;
  readonly #markup: string;
  readonly #hasRules: boolean;
  readonly #root = emptyPiece();
  readonly #named = new Map<string, Piece>();
  readonly #entities = new Map<string, string>();
  #namedLetters = 0;
  #visits = 0;
  #circles = 0;
  /** What each result of a filter costs, with all that it is made of. */
  #results = new Map<string, number>();
  #lastResult = "";

  constructor(markup: string) {
    this.#markup = markup;
    this.#hasRules = /<\/(?:\w+:)?style/.test(markup);
    this.#read();
  }

  weigh(piece = this.#root, depth = 0): number {
    this.#visits += 1;
    if (typeof piece.weight === "number") return piece.weight;
    if (piece.weight) {
      // Browsers leave out a piece that would show itself.
      this.#circles += 1;
      return 0;
    }
    if (depth > MOST_DEPTH || this.#visits > MOST_SHAPES) return Number.POSITIVE_INFINITY;
    piece.weight = "weighed";
    const circles = this.#circles;
    const weighNamed = (name: string) => {
      const shown = this.#named.get(name);
      return shown ? this.weigh(shown, depth + 1) : 0;
    };
    let weight = piece.shapes * (1 + weighNamed(ANY));
    for (const inner of piece.inner) weight += this.weigh(inner, depth + 1);
    for (const name of piece.shows) weight += weighNamed(name);
    // Elsewhere, the same piece may show what was left out here.
    piece.weight = circles === this.#circles ? weight : undefined;
    return weight;
  }

  #read(): void {
    const markup = this.#markup;
    const open = [this.#root];
    let css: string | undefined;
    const behind = (sign: string, from: number) => {
      const found = markup.indexOf(sign, from);
      return found < 0 ? markup.length : found + sign.length;
    };
    for (let at = 0; ; ) {
      const start = markup.indexOf("<", at);
      if (css !== undefined) css += this.#plain(markup.slice(at, start < 0 ? undefined : start));
      if (start < 0) break;
      if (markup.startsWith("<!--", start)) at = behind("-->", start);
      else if (markup.startsWith("<![CDATA[", start)) {
        at = behind("]]>", start);
        if (css !== undefined) css += markup.slice(start + 9, at - 3);
      } else if (/[!?]/.test(markup.charAt(start + 1))) at = this.#readDeclaration(start);
      else if (markup.startsWith("</", start)) {
        if (open.length > 1) open.pop();
        if (css !== undefined) this.#readRules(css);
        css = undefined;
        at = start + 2;
      } else {
        at = this.#tagEnd(start + 1);
        const tag = this.#plain(markup.slice(start + 1, at));
        const name = /^(?:[^\s:/]*:)?([^\s/]*)/.exec(tag)?.[1] ?? "";
        const piece = this.#addElement(open.at(-1)!, name, tag);
        if (tag.endsWith("/")) continue;
        open.push(piece);
        // The text begins behind the sign that ends the tag.
        at += 1;
        if (name === "style") css = "";
      }
    }
  }

  #tagEnd(start: number): number {
    let end = start;
    for (tagPart.lastIndex = start; tagPart.test(this.#markup); ) end = tagPart.lastIndex;
    return end;
  }

  /** Answers with the place where it ends. */
  #readDeclaration(start: number): number {
    const markup = this.#markup;
    const end = this.#tagEnd(start + 2);
    const text = markup.slice(start, end);
    const types = text.startsWith("<!DOCTYPE") ? text.indexOf("[") : -1;
    if (types < 0) {
      this.isHidden ||= /^<!(?:ENTITY|ATTLIST)|data:/.test(this.#plain(text));
      return end;
    }
    const typesEnd = markup.indexOf("]", start + types);
    const declarations = markup.slice(start + types, typesEnd);
    this.isHidden ||= typesEnd < 0 || declarations.length > MOST_TYPES;
    if (this.isHidden) return markup.length;
    for (const [, value = ""] of declarations.matchAll(/<!--[\s\S]*?-->|("[^"]*"|'[^']*')/g))
      this.isHidden ||= hiddenMarkup.test(value);
    const entities = declarations.matchAll(/<!ENTITY\s+([^\s"']+)\s+["']([^"']*)/g);
    for (const [, name = "", value = ""] of entities) this.#entities.set(name, value);
    return typesEnd;
  }

  /** Without other ways to write a letter. */
  #plain(text: string): string {
    if (!text.includes("&")) return text;
    return text.replace(/&([^\s&;]{1,100});/g, (whole, name: string) => {
      const [, digits] = /^#(\d{1,7}|x[\da-f]{1,6})$/i.exec(name) ?? [];
      if (digits) return letterOf(Number(digits.replace(/^x/i, "0x")));
      const value = this.#entities.get(name) ?? whole;
      this.#namedLetters += value.length;
      this.isHidden ||= this.#namedLetters > MOST_NAMED;
      return this.isHidden ? whole : value;
    });
  }

  #addElement(outer: Piece, name: string, tag: string): Piece {
    const [, double, single] = idOf.exec(tag) ?? [];
    const id = double ?? single;
    let piece = outer;
    if (id !== undefined) {
      piece = emptyPiece();
      // A filter draws nothing where it stands.
      if (name !== "filter") outer.inner.push(piece);
      // Of several, browsers take the first.
      if (!this.#named.has(`#${id}`)) this.#named.set(`#${id}`, piece);
    }
    piece.shapes += 1 + SLOW * STEP * (tag.match(slowStyles)?.length ?? 0);
    if (name === "filter") this.#results = new Map();
    if (isStep.test(name)) piece.shapes += this.#addStep(name, tag);
    addNames(piece, showsNoTarget.test(name) ? tag.replace(target, "") : tag);
    if (this.#hasRules) {
      const [, some, others = ""] = classesOf.exec(tag) ?? [];
      piece.shows.push(name, ...(some ?? others).split(/\s+/));
      if (id !== undefined) piece.shows.push(`rule#${id}`);
    }
    for (const [, kind = "", data = ""] of tag.matchAll(innerDrawings))
      piece.shapes += weightOf(decoded(kind, data));
    return piece;
  }

  /** Browsers work out a result anew for every step that takes it. */
  #addStep(name: string, tag: string): number {
    const textOf = (attribute: string) =>
      new RegExp(`\\s${attribute}\\s*=\\s*["']([^"']*)`).exec(tag)?.[1];
    const costOf = (result = this.#lastResult) => this.#results.get(result) ?? 0;
    // Such a node is a part of the step before it.
    const isNode = name === "feMergeNode";
    const own = isNode ? 0 : STEP * effortOf(name, textOf);
    let cost = own;
    if (!takesNone.test(name)) cost += costOf(textOf("in"));
    if (takesTwo.test(name)) cost += costOf(textOf("in2"));
    if (isNode) cost += costOf();
    else this.#lastResult = textOf("result") ?? `step ${this.#results.size}`;
    this.#results.set(this.#lastResult, cost);
    this.isEndless ||= cost > MOST_SHAPES;
    return own;
  }

  #readRules(css: string): void {
    for (const statement of css.split(";")) {
      const start = statement.search(/@import/i);
      this.isHidden ||= start >= 0 && /data:|\\/i.test(statement.slice(start));
    }
    for (const rule of css.split("}")) {
      const start = rule.indexOf("{");
      const selector = rule.slice(0, Math.max(0, start));
      const isPlain = /^[\w\s.#,>:+~-]+$/.test(selector) && !rule.includes("{", start + 1);
      const shown = isPlain ? rule.slice(start) : rule;
      if (!shown.includes("#")) continue;
      const content = emptyPiece();
      addNames(content, shown);
      for (const name of (isPlain && selector.match(/#?[\w-]+/g)) || [ANY]) {
        const key = name.replace("#", "rule#");
        const known = this.#named.get(key) ?? emptyPiece();
        this.#named.set(key, known);
        known.inner.push(content);
      }
    }
  }
}

/** In plain steps. Some look at every dot around each dot. */
function effortOf(name: string, textOf: (attribute: string) => string | undefined): number {
  const numbers = (attribute: string) =>
    (textOf(attribute) ?? "3").split(/[\s,]+/).map((number) => Math.abs(Number(number)) || 0);
  if (name === "feMorphology") return 20 + Math.max(...numbers("radius"));
  if (name === "feConvolveMatrix") return 1 + Math.max(...numbers("order")) ** 2 / 5;
  return isSlowStep.test(name) ? SLOW : 1;
}

function addNames(piece: Piece, text: string): void {
  for (const name of text.match(shownNames) ?? []) piece.shows.push(readableName(name));
}

const letterOf = (code: number) => (code <= 0x10_ff_ff ? String.fromCodePoint(code) : "");

/** Addresses write letters in a way of their own, and so do style sheets. */
function readableName(name: string): string {
  if (!/[%\\]/.test(name)) return name;
  const byCode = (_: string, code: string) => letterOf(Number.parseInt(code, 16));
  const plain = name.replace(/\\([\da-f]{1,6})/gi, byCode).replaceAll("\\", "");
  try {
    return decodeURIComponent(plain);
  } catch {
    return plain;
  }
}

function decoded(kind: string, data: string): string {
  try {
    return /;\s*base64/i.test(kind) ? atob(decodeURIComponent(data)) : decodeURIComponent(data);
  } catch {
    // No browser draws it either.
    return "";
  }
}
