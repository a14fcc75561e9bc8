// What the marks of a web page say about the text within them.

import { entryOf } from "@orvane/core/entry-of";
import { rgb } from "d3-color";
import { readStyleText } from "../../vml/style-text.ts";
import { decodeSigns } from "./html-signs.ts";
import type { LetterLook, ParagraphShape } from "./text-writer.ts";

export interface MarkStyle {
  readonly look: LetterLook;
  readonly shape: ParagraphShape;
  readonly beginsPage: boolean;
  readonly hasBorders: boolean;
  /** In pixels; 0 where it isn't said. */
  readonly width: number;
  readonly height: number;
  readonly attributes: ReadonlyMap<string, string>;
}

const bold = { isBold: true };
const italic = { isItalic: true };
const underlined = { isUnderlined: true };
const struck = { isStruck: true };
const typed = { family: "Courier New" };
const looks: Readonly<Record<string, LetterLook>> = {
  b: bold,
  strong: bold,
  th: bold,
  h1: { isBold: true, sizePt: 24 },
  h2: { isBold: true, sizePt: 18 },
  h3: { isBold: true, sizePt: 13.5 },
  h4: { isBold: true, sizePt: 12 },
  h5: { isBold: true, sizePt: 10 },
  h6: { isBold: true, sizePt: 7.5 },
  i: italic,
  em: italic,
  cite: italic,
  var: italic,
  dfn: italic,
  address: italic,
  u: underlined,
  ins: underlined,
  s: struck,
  strike: struck,
  del: struck,
  sup: { place: "superscript" },
  sub: { place: "subscript" },
  code: typed,
  kbd: typed,
  samp: typed,
  tt: typed,
  pre: typed,
  mark: { ground: "FFFF00" },
};

export function lookOfMark(name: string): LetterLook | undefined {
  return entryOf(looks, name);
}

const LINK_COLOR = "0563C1";
/** Points of the sizes that fonts go by. */
const numberedSizes = [7.5, 10, 12, 13.5, 18, 24, 36];
const alignments: Readonly<Record<string, string>> = {
  left: "left",
  center: "center",
  right: "right",
  justify: "both",
};
const pointsPerUnit = { pt: 1, px: 0.75, in: 72, cm: 72 / 2.54 };

/** `written`: what stands in the mark behind its name. */
export function readMarkStyle(written: string): MarkStyle {
  const attributes = readAttributes(written);
  const rules = readStyleText(attributes.get("style")?.toLowerCase());
  const pixelsOf = (name: string) => {
    const points = pointsOf(rules.get(name));
    if (points !== undefined) return points / pointsPerUnit.px;
    // Shares of something else aren't known here.
    return attributes.get(name)?.includes("%") ? 0 : numberIn(attributes, name);
  };
  const align = rules.get("text-align") ?? attributes.get("align")?.toLowerCase();
  const alignment = entryOf(alignments, align);
  const direction = rules.get("direction") ?? attributes.get("dir")?.toLowerCase();
  const isDirected = direction === "ltr" || direction === "rtl";
  const order = isDirected ? { isRightToLeft: direction === "rtl" } : {};
  const pageBreak = rules.get("page-break-before") ?? rules.get("break-before") ?? "";
  return {
    look: { ...readLook(attributes, rules), ...order },
    shape: { ...(alignment !== undefined && { alignment }), ...order },
    beginsPage: /^(?:always|page)$/.test(pageBreak),
    hasBorders: numberIn(attributes, "border") > 0 || /solid/.test(rules.get("border") ?? ""),
    width: pixelsOf("width"),
    height: pixelsOf("height"),
    attributes,
  };
}

type Texts = ReadonlyMap<string, string>;

function readAttributes(written: string): Texts {
  const found = written.matchAll(/(?<![\w-])([\w-]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/g);
  return new Map(
    Array.from(found, ([, name = "", double, single, plain]) => {
      const value = double ?? single ?? plain ?? "";
      // Pictures are written there, letter by letter.
      return [name.toLowerCase(), value.startsWith("data:") ? value : decodeSigns(value)];
    }),
  );
}

/** Size and families in one rule, as pages have it where they fill the gap behind a list's label. */
const shortFont = /(?:^|\s)([\d.]{1,9}[a-z]{2})(?:\/\S+)?\s+(\S.*)/;

function readLook(attributes: Texts, rules: Texts): LetterLook {
  const address = attributes.get("href") ?? "";
  const isLink = /^(?:https?|mailto):/i.test(address);
  const weight = rules.get("font-weight");
  const slant = rules.get("font-style");
  const line = rules.get("text-decoration") ?? rules.get("text-decoration-line");
  const [, shortSize, shortFamilies] = shortFont.exec(rules.get("font") ?? "") ?? [];
  const statedSize = pointsOf(rules.get("font-size") ?? shortSize);
  const size = statedSize ?? numberedSizes[numberIn(attributes, "size") - 1];
  const families = rules.get("font-family") ?? shortFamilies ?? attributes.get("face");
  const [, family] = /^\s*["']?([^"',]+)/.exec(families ?? "") ?? [];
  const color = colorOf(rules.get("color") ?? attributes.get("color"));
  const background = rules.get("background-color") ?? rules.get("background");
  const ground = colorOf(background ?? attributes.get("bgcolor"));
  return {
    ...(isLink && { link: address, isUnderlined: true, color: LINK_COLOR }),
    ...(weight && { isBold: /^bold|^[6-9]\d\d$/.test(weight) }),
    ...(slant && { isItalic: /italic|oblique/.test(slant) }),
    ...(line && { isUnderlined: /underline/.test(line), isStruck: /line-through/.test(line) }),
    ...(rules.get("display") === "none" && { isHidden: true }),
    ...(size && { sizePt: size }),
    ...(family && { family: family.trim() }),
    ...(color && { color }),
    ...(ground && { ground }),
  };
}

export function numberIn(texts: Texts, name: string): number {
  return Number.parseInt(texts.get(name) ?? "", 10) || 0;
}

/** Nothing for lengths that depend on others. */
function pointsOf(length: string | undefined): number | undefined {
  const [, amount, unit] = /^([\d.]{1,9})(pt|px|in|cm)$/.exec(length ?? "") ?? [];
  const points = Number(amount) * pointsPerUnit[unit as keyof typeof pointsPerUnit];
  return points > 0 ? points : undefined;
}

function colorOf(text: string | undefined): string | undefined {
  const known = text === undefined ? undefined : rgb(text);
  if (!known || Number.isNaN(known.r) || known.opacity === 0) return undefined;
  return known.formatHex().slice(1).toUpperCase();
}
