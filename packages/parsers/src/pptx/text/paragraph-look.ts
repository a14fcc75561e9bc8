// Indents, spacing and bullets of paragraphs, stacked like the look of letters. A bullet
// is put together from four independent choices: what it is, its font, colour and size.

import { definedOnly } from "@orvane/core/defined-only";
import type { Bullet, BulletLook, SlideParagraph } from "@orvane/core/models/slide";
import { graphemeClusters } from "@orvane/core/text/grapheme-clusters";
import { readHex } from "../../drawing/colours.ts";
import type { DrawingContext } from "../../drawing/drawing-context.ts";
import { clamp, emuAttribute, fractionAttribute, oneOf } from "../../drawing/measures.ts";
import { resolveTypeface } from "../../drawing/theme.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../../xml/xml-element.ts";

/** A share of a line's height, or a number of points. */
type Spacing = { readonly share: number } | { readonly points: number };

/**
 * A look holds the kind as one value, so a level that states any kind replaces the inherited one
 * whole: an own `a:buChar` leaves no `startAt` behind. `none` is a stated choice that hides an
 * inherited bullet, while an absent `bullet` lets it through.
 */
type BulletKind =
  | { readonly type: "none" }
  | { readonly type: "char"; readonly char: string }
  | { readonly type: "autoNum"; readonly numType: string; readonly startAt?: number }
  | { readonly type: "blip"; readonly imagePath: string; readonly mimeType: string };

/**
 * Looks are stacked by spreading one over another, so a member has to be absent where its markup
 * is silent. The members declared in the body are converted by `paragraphMembers`; of the picked
 * ones, it adjusts `indent` and `tabStops`.
 */
export interface ParagraphLook
  extends Pick<
    SlideParagraph,
    | "marL"
    | "marR"
    | "indent"
    | "alignment"
    | "rtl"
    | "fontAlgn"
    | "tabStops"
    | "defTabSz"
    | "eaLnBrk"
  > {
  readonly lineSpacing?: Spacing;
  readonly before?: Spacing;
  readonly after?: Spacing;
  readonly bullet?: BulletKind;
  /** Null means that the bullet looks like its text. */
  readonly bulletFont?: string | null;
  /**
   * Null is not the same as absent: spread over a level that has a colour it ends that colour, and
   * `paragraphMembers` then turns it into undefined.
   */
  readonly bulletColor?: string | null;
  readonly bulletSize?: Spacing | null;
}

const alignments = ["l", "ctr", "r", "just", "justLow", "dist", "thaiDist"] as const;

/** Reads an `a:pPr` or `a:lvl1pPr` to `a:lvl9pPr`. */
export function readParagraphLook(
  properties: XmlElement | undefined,
  context: DrawingContext,
): ParagraphLook {
  if (!properties) return {};
  // A stated list replaces the inherited stops as a whole, even when it is empty; the two are not
  // merged.
  const tabs = child(properties, "a:tabLst");
  // Unstated members are dropped here, since an undefined one would wipe out the level below when
  // the looks are spread.
  return definedOnly<ParagraphLook>({
    marL: emuAttribute(properties, "marL"),
    marR: emuAttribute(properties, "marR"),
    indent: emuAttribute(properties, "indent"),
    alignment: oneOf(attribute(properties, "algn"), alignments),
    rtl: booleanAttribute(properties, "rtl"),
    fontAlgn: oneOf(attribute(properties, "fontAlgn"), ["t", "ctr", "b", "base", "auto"]),
    tabStops: tabs && readTabs(tabs),
    defTabSz: emuAttribute(properties, "defTabSz"),
    eaLnBrk: booleanAttribute(properties, "eaLnBrk"),
    lineSpacing: readSpacing(child(properties, "a:lnSpc"), "a:spc"),
    before: readSpacing(child(properties, "a:spcBef"), "a:spc"),
    after: readSpacing(child(properties, "a:spcAft"), "a:spc"),
    bullet: readBulletKind(properties, context),
    bulletFont: child(properties, "a:buFontTx")
      ? null
      : resolveTypeface(context.theme, attribute(child(properties, "a:buFont"), "typeface")),
    bulletColor: child(properties, "a:buClrTx")
      ? null
      : readHex(child(properties, "a:buClr"), context),
    bulletSize: child(properties, "a:buSzTx") ? null : readSpacing(properties, "a:buSz"),
  });
}

/**
 * Stops come out by ascending `pos`, whatever their order in the markup. One without `pos` counts
 * as 0, and one without a listed `algn` is a left stop.
 */
function readTabs(tabs: XmlElement): NonNullable<ParagraphLook["tabStops"]> {
  return childrenOf(tabs, "a:tab")
    .map((tab) => ({
      pos: emuAttribute(tab, "pos") ?? 0,
      algn: oneOf(attribute(tab, "algn"), ["ctr", "r", "dec"]) ?? ("l" as const),
    }))
    .sort((one, other) => one.pos - other.pos);
}

/**
 * Two layouts share this reader. `a:lnSpc` and its like wrap an `a:spcPct` or `a:spcPts`, so the
 * wrapper is the owner; `a:buSzPct` and `a:buSzPts` lie directly in the properties. A share wins
 * over points.
 */
function readSpacing(owner: XmlElement | undefined, name: "a:spc" | "a:buSz") {
  const share = fractionAttribute(child(owner, `${name}Pct`), "val");
  if (share !== undefined) return { share };
  const points = numberAttribute(child(owner, `${name}Pts`), "val");
  // Points are stored in hundredths: 1200 becomes 12.
  return points === undefined ? undefined : { points: points / 100 };
}

/** Roman numbers grow with every thousand. */
const MOST_START = 32_767;

/**
 * The first kind found wins, in the order none, character, number, picture. Undefined means that
 * nothing usable is stated, also when the picture isn't found, and the inherited bullet stays.
 */
function readBulletKind(properties: XmlElement, context: DrawingContext): BulletKind | undefined {
  if (child(properties, "a:buNone")) return { type: "none" };
  const character = attribute(child(properties, "a:buChar"), "char");
  // Some diagrams are stored with two signs, of which only the first is shown.
  if (character !== undefined) return { type: "char", char: graphemeClusters(character)[0] ?? "" };
  const number = child(properties, "a:buAutoNum");
  if (number) {
    const start = numberAttribute(number, "startAt");
    return {
      type: "autoNum",
      numType: attribute(number, "type") ?? "arabicPeriod",
      startAt: start === undefined ? undefined : clamp(start, 1, MOST_START),
    };
  }
  const picture = child(child(properties, "a:buBlip"), "a:blip");
  const stored = context.findPicture(attribute(picture, "r:embed"));
  return stored && { type: "blip", ...stored };
}

/** The layout members of a paragraph's record. */
export function paragraphMembers(look: ParagraphLook): Omit<SlideParagraph, "runs"> {
  // These are taken out of `rest` because the record has them under other names or in other units.
  // `rest` is spread first, so that the computed `indent` and `tabStops` replace the stated ones.
  const { lineSpacing, before, after, bullet, bulletFont, bulletColor, bulletSize, ...rest } = look;
  return {
    ...rest,
    indent: indentOf(look),
    tabStops: tabStopsOf(look),
    spaceLine: lineSpacing && spaceLine(lineSpacing),
    spaceBefore: hundredths(pointsOf(before)),
    spaceBeforePct: thousandths(shareOf(before)),
    spaceAfter: hundredths(pointsOf(after)),
    spaceAfterPct: thousandths(shareOf(after)),
    bullet: bulletRecord(bullet ?? { type: "none" }, {
      fontFamily: bulletFont ?? undefined,
      color: bulletColor ?? undefined,
      sizePts: pointsOf(bulletSize),
      sizePct: hundredths(shareOf(bulletSize)),
    }),
  };
}

/** The first line hangs out as far as the edge of its box, wherever its list wants it. */
function indentOf({ indent, marL = 0 }: ParagraphLook) {
  // With `marL` 100 and `indent` -200 this is max(0, -100) - 100 = -100; with `marL` 300 the -200
  // stays. An indent of 0 or undefined passes unchanged.
  return indent && Math.max(0, marL + indent) - marL;
}

/** Where the first line hangs out, a tab leads to where the others begin. */
function tabStopsOf({ tabStops, indent = 0, rtl, marL, marR }: ParagraphLook) {
  const hangsFrom = rtl ? marR : marL;
  if (indent >= 0 || !hangsFrom) return tabStops;
  // The stops are copied rather than extended in place, since the look of a level is kept and
  // shared by its paragraphs.
  return [...(tabStops ?? []), { pos: hangsFrom, algn: "l" as const }];
}

/**
 * Null, undefined and a share all give undefined. With `shareOf` as its counterpart, at most one
 * of a pair such as `spaceBefore` and `spaceBeforePct` gets a value.
 */
function pointsOf(spacing: Spacing | null | undefined): number | undefined {
  return spacing && "points" in spacing ? spacing.points : undefined;
}

function shareOf(spacing: Spacing | null | undefined): number | undefined {
  return spacing && "share" in spacing ? spacing.share : undefined;
}

/**
 * Serves two units: 6 points become 600 hundredths, and a share of 0.75 becomes 75 per cent.
 */
function hundredths(value: number | undefined): number | undefined {
  return value === undefined ? undefined : Math.round(value * 100);
}

/** Thousandths of a per cent. */
function thousandths(share: number | undefined): number | undefined {
  return share === undefined ? undefined : Math.round(share * 100_000);
}

/**
 * Points stay whole points here, unlike those of the spaces before and after. A share of 0.9
 * becomes 90000.
 */
function spaceLine(spacing: Spacing): NonNullable<SlideParagraph["spaceLine"]> {
  return "share" in spacing
    ? { type: "pct", val: Math.round(spacing.share * 100_000) }
    : { type: "pts", val: spacing.points };
}

/**
 * The look goes into the record as far as the kind uses it: nothing for `none`, the size for a
 * picture, and font and colour too for characters and numbers.
 */
function bulletRecord(bullet: BulletKind, look: BulletLook): Bullet {
  switch (bullet.type) {
    case "none":
      return bullet;
    case "blip":
      return { ...bullet, sizePct: look.sizePct, sizePts: look.sizePts };
    default:
      return { ...bullet, ...look };
  }
}
