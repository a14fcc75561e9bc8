// Cuts a text into spans of one font each and measures them. Everything in the layout
// of a document asks here, so that one text in one format is always as wide. Results
// are remembered and shared: a page repeats most of its words.

import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import {
  hasShiftedSigns,
  isSymbolFont,
  mapSymbolFontRuns,
  type SymbolRun,
} from "@orvane/core/fonts/symbol-font";
import { graphemeClusterOffsets, mayShareGrapheme } from "@orvane/core/text/grapheme-clusters";
import { hasJoinedLetters, joinsLetters, withJoiners } from "@orvane/core/text/joined-letters";
import { hasEastAsianText } from "@orvane/core/text/script-slots";
import { verticalFormOf } from "@orvane/core/text/unicode/vertical-forms";
import { pinRouteLanguage, sameFontRoute } from "./font-routes.ts";
import {
  classifyFontSlot,
  fontSlots,
  inFamily,
  scriptGroup,
  slotFontFamily,
  slotLanguage,
} from "./shape-request.ts";
import type {
  FaceQuery,
  FontMetrics,
  FontRoute,
  FontRouteResolver,
  FontSelection,
  FontSlot,
  InkBounds,
  ResolvedFace,
  ShapedCluster,
  ShapedSpan,
  ShapedText,
  ShapeRequest,
  SymbolPiece,
  TextLayoutService,
  TextMeasurement,
  TextMeasurer,
  TextRange,
} from "./shaping-records.ts";
import { isArabicOnlyText } from "./text-classes.ts";

/**
 * What stays the same for the whole life of a service. Results are remembered without regard to
 * these members, so none of them may change its answers while the service is in use.
 */
export interface TextLayoutConfig {
  readonly measurer: TextMeasurer;
  readonly fonts: FontRouteResolver;
  /**
   * Handed on as the service's own `fontMetrics`; shaping itself doesn't read it.
   */
  readonly fontMetrics?: FontMetrics;
  /** What stands in for a family that is missing. */
  readonly genericFamilyOf?: (family: string) => string;
  /** The document's font table tells these, by family key. */
  readonly eastAsiaFontCharsets?: ReadonlyMap<string, string>;
  /**
   * Reaches the resolver only with text that has East Asian characters.
   */
  readonly cjkFallback?: CjkLanguage;
  /**
   * Takes the place of `mapSymbolFontRuns`, which is used without it.
   */
  readonly readSymbols?: SymbolFontReader;
}

/** Tells what a canvas draws for characters of a font of pictures, if the font is there. */
export type SymbolFontReader = (
  text: string,
  family: string,
  face: ResolvedFace,
  fallbackFace: (text: string) => ResolvedFace,
  staysInFamily: (text: string) => boolean,
) => readonly SymbolRun[];

/** A span without its measures. */
type Span = ReturnType<TextLayoutService["spans"]>[number];

/**
 * A span whose route has no language yet. Pieces are joined in this state, so that the language is
 * chosen for the joined text and not for its parts.
 */
type FontPiece = Omit<Span, "fontRoute">;

/**
 * Counts shapes and cluster lists together, over all formats. When it is reached, everything is
 * dropped at once.
 */
const SHAPES_KEPT = 40_000;
/**
 * Widths that are added up letter by letter differ from the whole by rounding; less than this is
 * taken for equal.
 */
const SAME_ADVANCE_PT = 0.001;
/** Letters are measured with those that they may join, but not with all of a long text. */
const MOST_MEASURED = 200;
/**
 * It has no heights either: whoever needs a line height for an empty text must ask for it in
 * another way.
 */
const emptyShape: ShapedText = {
  advancePt: 0,
  ascentPt: 0,
  descentPt: 0,
  horizontalInkBoundsAreTight: false,
  spans: [],
};

/**
 * `slotPieces` cuts a text by slots, `spans` gives the pieces their faces and routes, and `shape`
 * measures them. `clusters` starts from the finished shape and divides the width of its spans
 * among graphemes. `symbolText` needs the slots alone. What the functions share is `known`, where
 * they look before they work.
 */
export function createTextLayoutService(config: TextLayoutConfig): TextLayoutService {
  const {
    measurer,
    fonts,
    cjkFallback,
    readSymbols,
    genericFamilyOf = () => "sans-serif",
  } = config;
  const charsets = config.eastAsiaFontCharsets ?? new Map<string, string>();
  const fontMetrics = config.fontMetrics ?? new Map();
  const known = new KnownShapes();

  // Asks the resolver anew each time, unlike `knownFace`.
  function resolve(query: FaceQuery): ResolvedFace {
    return faceOf(query, query.slot, query.text);
  }

  function faceOf(selection: FontSelection, slot: FontSlot, text = ""): ResolvedFace {
    const { weight, style, eastAsiaLanguage } = selection;
    // The text decides here, not the slot: one slot can therefore have two faces, one for text
    // with East Asian characters and one for text without. `knownFace` keeps them apart for that
    // reason.
    const isCjk = hasEastAsianText(text);
    const family = slotFontFamily(selection, slot);
    const familyOfNone = slot === "eastAsia" ? "sans-serif" : "serif";
    return fonts.resolve({
      requestedFamily: family,
      genericFamily: family ? genericFamilyOf(family) : familyOfNone,
      weight,
      style,
      cjkFallback: isCjk ? cjkFallback : undefined,
      language: isCjk && slot === "eastAsia" ? eastAsiaLanguage : undefined,
    });
  }

  function slotOf(codePoint: number, request: FontSelection): FontSlot {
    // Only then does the font's charset count.
    const family = request.fontHint === "eastAsia" && slotFontFamily(request, "eastAsia");
    // The charsets are filed under normalized keys, so the name from the run must be normalized
    // too, or it would not be found.
    const charset = family ? charsets.get(normalizeFamilyKey(family)) : undefined;
    return classifyFontSlot(codePoint, request, charset);
  }

  /** No piece begins inside a grapheme: a combining mark is set in its letter's font. */
  function slotPieces(request: ShapeRequest): (TextRange & { readonly slot: FontSlot })[] {
    const { text, complexScript, fontHint } = request;
    // Runs of a complex script are set in its font, signs and digits included.
    const hasOneSlot = complexScript && fontHint !== "eastAsia";
    if (hasOneSlot || !/[^\x20-\x7e]/.test(text)) {
      // One letter can speak for the whole text. Either the run's complex script overrides any
      // character, or all characters lie below 0x80 and are treated alike.
      return [{ start: 0, end: text.length, slot: slotOf(0x61, request) }];
    }
    const pieces: { start: number; end: number; slot: FontSlot }[] = [];
    let graphemes: ReadonlySet<number> | undefined;
    let last: (typeof pieces)[number] | undefined;
    for (let start = 0; start < text.length; ) {
      const codePoint = text.codePointAt(start)!;
      const slot = slotOf(codePoint, request);
      // Characters above U+FFFF take two UTF-16 units. Stepping by one would classify the second
      // half as a character of its own.
      const end = start + (codePoint > 0xffff ? 2 : 1);
      if (last && (last.slot === slot || !startsGrapheme(start))) last.end = end;
      else {
        last = { start, end, slot };
        pieces.push(last);
      }
      start = end;
    }
    return pieces;

    function startsGrapheme(offset: number): boolean {
      // The whole text is divided into graphemes only when the two sides might belong together,
      // and then once for all further offsets.
      if (!mayShareGrapheme(text.slice(0, offset), text.slice(offset))) return true;
      graphemes ??= new Set(graphemeClusterOffsets(text));
      return graphemes.has(offset);
    }
  }

  /** Looked up once for each format, since every word asks. */
  function knownFace(request: ShapeRequest, slot: FontSlot, text: string): ResolvedFace {
    // The format covers fonts, weight, style and languages, so that slot and kind of text are all
    // that is left to tell faces apart.
    const { faces, eastAsianFaces } = known.inFormat(request);
    const own = hasEastAsianText(text) ? eastAsianFaces : faces;
    const before = own.get(slot);
    if (before) return before;
    const face = faceOf(request, slot, text);
    own.set(slot, face);
    return face;
  }

  function spans(request: ShapeRequest): readonly Span[] {
    const { text, faceText } = request;
    if (text === "") return [];
    const pieces = slotPieces(request).map(({ start, end, slot }): FontPiece => {
      const piece = start === 0 && end === text.length ? text : text.slice(start, end);
      const font = knownFace(request, slot, faceText ?? piece);
      return { text: piece, start, end, script: slot, font };
    });
    // Joining must come before the routes: "caf" and "é" are in two slots, but if both are Arial,
    // `routeInLanguage` sees "café" once.
    return joinFonts(pieces).map((piece) => {
      const { text, start, end, script, font } = piece;
      return { text, start, end, script, font, fontRoute: routeInLanguage(piece, request) };
    });
  }

  function routeInLanguage({ text, script, font }: FontPiece, request: ShapeRequest): FontRoute {
    const { route, weight, style } = font;
    const pin = request.canvasLanguagePin;
    // A pin holds only for the script group and the route it was made for. Spans of other groups
    // or faces go on to choose for themselves. A pin whose language is null keeps the plain route.
    if (pin && pin.group === scriptGroup(script) && pin.route === route.fingerprint) {
      return pin.lang ? pinRouteLanguage(route, pin.lang) : route;
    }
    const lang = slotLanguage(request, script);
    if (!lang) return route;
    // A language also changes which font the machine falls back to, which no document means.
    const drawn = request.verticalForms ? withVerticalForms(text) : text;
    const isOwn = measurer.namedFamiliesDraw({ text: drawn, fontRoute: route, weight, style });
    return isOwn ? pinRouteLanguage(route, lang) : route;
  }

  // `text` may be a part of the span or carry joiners, while kerning is decided by the span's
  // whole text. So parts are measured under the same conditions as the whole, and their widths can
  // be compared.
  function measure(text: string, span: Span, request: ShapeRequest): TextMeasurement {
    return measurer.measure({
      text,
      fontRoute: span.fontRoute,
      fontSizePt: request.fontSizePt,
      weight: span.font.weight,
      style: span.font.style,
      letterSpacingPt: request.letterSpacingPt ?? 0,
      // Arabic letters would not join without it.
      kerning: isArabicOnlyText(span.text) || request.kerning,
    });
  }

  /** Member by member, since each word of a document has one. */
  function shapeSpan(span: Span, request: ShapeRequest): ShapedSpan {
    // Joiners are for the measurer alone; the span keeps its plain text, to which its offsets
    // refer.
    const measured = measure(joinedText(span, request), span, request);
    return {
      text: span.text,
      start: span.start,
      end: span.end,
      script: span.script,
      font: span.font,
      fontRoute: span.fontRoute,
      advancePt: measured.advancePt,
      ascentPt: measured.ascentPt,
      descentPt: measured.descentPt,
      inkBounds: measured.inkBounds,
      horizontalInkBoundsAreTight: measured.horizontalInkBoundsAreTight,
    };
  }

  function shape(request: ShapeRequest): ShapedText {
    const { text } = request;
    if (text === "") return emptyShape;
    const { shapes } = known.inFormat(request);
    // Offsets in a shape count from the start of its own text, so equal texts can share one object
    // wherever they stand. Callers must not change it.
    return (
      shapes.get(text) ??
      known.add(shapes, text, joinSpans(spans(request).map((span) => shapeSpan(span, request))))
    );
  }

  function clusters(request: ShapeRequest): readonly ShapedCluster[] {
    const { text } = request;
    if (text === "") return [];
    const { clusterLists } = known.inFormat(request);
    const before = clusterLists.get(text);
    if (before) return before;
    // The spans of the shape already have their widths, and the clusters are fitted to these.
    const list = clustersOf(shape(request).spans, (span, ends) =>
      prefixAdvances(span, ends, request),
    );
    return known.add(clusterLists, text, list);
  }

  /** The width of the text before each of the ends, the last of which is that of the span. */
  function prefixAdvances(
    span: ShapedSpan,
    ends: readonly number[],
    request: ShapeRequest,
  ): readonly number[] {
    const { text } = span;
    const isJoined = hasJoinedLetters(text);
    // At the start of the span only the request can tell, and only if the span also starts the
    // text. Farther in, the letters on both sides decide.
    const joinsBefore = (at: number) =>
      at === 0
        ? request.joinsPrevious && span.start === 0
        : isJoined && joinsLetters(text.slice(0, at), text.slice(at));
    const joinsBehind = (at: number) =>
      at === text.length
        ? request.joinsNext && span.start + at === request.text.length
        : joinsBefore(at);
    // `from` and `to` count graphemes, not characters: the part reaches from the end of grapheme
    // `from - 1` to the end of grapheme `to - 1`. Before the first there is no end, hence the 0.
    const widthOf = (from: number, to: number) => {
      const [start, end] = [ends[from - 1] ?? 0, ends[to - 1]!];
      const part = text.slice(start, end);
      // Without joined letters a part can go through `shape`, which remembers it; the same letters
      // and pairs come back often. Joined ones depend on their neighbours and are measured
      // directly.
      if (!isJoined) return shape({ ...request, text: part }).advancePt;
      const joins = { joinsPrevious: joinsBefore(start), joinsNext: joinsBehind(end) };
      return measure(withJoiners(part, joins), span, request).advancePt;
    };
    // With kerning each letter is measured beside the one before it.
    for (const before of [0, 1]) {
      let sum = 0;
      const sums = ends.map((_, at) => {
        const first = Math.max(0, at - before);
        // The first pass takes each grapheme alone. The second takes a pair less its first member:
        // with "AV" the V gets the width of "AV" minus that of "A", so the kerning falls to the V.
        sum += widthOf(first, at + 1) - (first < at ? widthOf(first, at) : 0);
        return sum;
      });
      // If the sums differ from the whole, there are ligatures.
      if (Math.abs(sum - span.advancePt) < SAME_ADVANCE_PT) return sums;
    }
    // With ligatures only growing beginnings of the text give true positions, so each end is
    // measured from `from`, which moves along to keep these parts short.
    let joinsPrevious = joinsBefore(0);
    let from = 0;
    let fromPt = 0;
    return ends.map((end) => {
      // The end takes the span's own width and no sum, so the clusters together are as wide as the
      // span.
      if (end === text.length) return span.advancePt;
      const part = text.slice(from, end);
      const joinsNext = joinsBefore(end);
      const measured = measure(withJoiners(part, { joinsPrevious, joinsNext }), span, request);
      const advancePt = fromPt + measured.advancePt;
      // A new part begins by preference before a space, where a cut harms no ligature: from 100
      // units on if a space follows, otherwise at 200. In "office office …" the first cut comes
      // after 104 units, since the space before that follows 97.
      if (part.length >= (text.startsWith(" ", end) ? MOST_MEASURED / 2 : MOST_MEASURED)) {
        // If the cut goes through a joined word, the next part must begin in its joined form.
        joinsPrevious = joinsNext;
        from = end;
        fromPt = advancePt;
      }
      return advancePt;
    });
  }

  function symbolText(request: ShapeRequest): readonly SymbolPiece[] {
    const pieces: SymbolPiece[] = [];
    // The slots are enough here. No faces are resolved unless a symbol font is involved.
    for (const { start, end, slot } of slotPieces(request)) {
      const text = request.text.slice(start, end);
      const family = slotFontFamily(request, slot);
      const runs =
        family !== undefined && (isSymbolFont(family) || hasShiftedSigns(text))
          ? symbolRuns(text, family, slot, request)
          : [{ text, mapped: false }];
      for (const run of runs) {
        const last = pieces.at(-1);
        // Neighbours of one kind become one piece, across slots too. Before the first piece
        // `last?.mapped` is undefined, which equals neither true nor false, so the run is added.
        if (last?.mapped === run.mapped) {
          pieces[pieces.length - 1] = { text: last.text + run.text, mapped: run.mapped };
        } else if (run.text !== "") pieces.push(run);
      }
    }
    return pieces;
  }

  function symbolRuns(
    text: string,
    family: string,
    slot: FontSlot,
    request: ShapeRequest,
  ): readonly SymbolRun[] {
    if (!readSymbols) return mapSymbolFontRuns(text, family);
    // `inFamily()` takes away all names, so the resolver falls back to plain serif or sans-serif.
    // The slot still comes from the original request, whose hint and fonts belong to the decision.
    const fallbackFace = (other: string) =>
      faceOf({ ...request, ...inFamily() }, slotOf(other.codePointAt(0) ?? 0, request), other);
    // A character may belong to another slot than the text around it. It stays if that slot names
    // the same family, however the name is spelled.
    const staysInFamily = (other: string) => {
      const own = slotFontFamily(request, slotOf(other.codePointAt(0) ?? 0, request));
      return own !== undefined && normalizeFamilyKey(own) === normalizeFamilyKey(family);
    };
    return readSymbols(text, family, faceOf(request, slot, text), fallbackFace, staysInFamily);
  }

  // The two functions of the measurer are handed on without their object, so they must work
  // without `this`.
  return {
    fingerprint: `${measurer.fingerprint}|${fonts.fingerprint}`,
    fontMetrics,
    shape,
    clusters,
    spans,
    resolve,
    symbolText,
    namedFamiliesDraw: measurer.namedFamiliesDraw,
    lineHeightRatio: measurer.lineHeightRatio,
  };
}

/** A word with an accent is shaped, and kerned, as one. */
function joinFonts(pieces: readonly FontPiece[]): readonly FontPiece[] {
  // Pieces come in order and without gaps, so joining needs only the text of both and the end of
  // the second. The joined piece keeps the slot of its first part: "café" counts as ascii.
  if (pieces.length === 1) return pieces;
  const joined: FontPiece[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    if (last && isOneFont(last, piece.script, piece.font))
      joined[joined.length - 1] = { ...last, text: last.text + piece.text, end: piece.end };
    else joined.push(piece);
  }
  return joined;
}

function isOneFont(span: FontPiece, slot: FontSlot, font: ResolvedFace): boolean {
  // Only the two Latin slots may merge, since they share a language. Weight and style count
  // besides the route, because the canvas is asked for them separately.
  return (
    scriptGroup(span.script) === "latin" &&
    scriptGroup(slot) === "latin" &&
    sameFontRoute(span.font.route, font.route) &&
    span.font.weight === font.weight &&
    span.font.style === font.style
  );
}

/** Fonts that lack the vertical forms do not draw the text in vertical lines. */
function withVerticalForms(text: string): string {
  // The forms are added to the text and don't replace it, so a font passes only if it draws both.
  // The result serves for this question and is never measured.
  let forms = "";
  for (const character of text) {
    const form = verticalFormOf(character.codePointAt(0)!);
    if (form) forms += String.fromCodePoint(form);
  }
  return text + forms;
}

function joinSpans(spans: readonly ShapedSpan[]): ShapedText {
  const [only] = spans;
  // The common case. The array of spans is passed on as it is.
  if (only && spans.length === 1) {
    const { advancePt, ascentPt, descentPt, inkBounds } = only;
    const horizontalInkBoundsAreTight = inkBounds !== undefined && only.horizontalInkBoundsAreTight;
    return { advancePt, ascentPt, descentPt, inkBounds, horizontalInkBoundsAreTight, spans };
  }
  let advancePt = 0;
  let ascentPt = 0;
  let descentPt = 0;
  let inkBounds: InkBounds | undefined;
  // One span without ink bounds leaves the whole text without them, since a box around the others
  // would claim too little.
  let hasInk = true;
  let isTight = true;
  for (const span of spans) {
    ascentPt = Math.max(ascentPt, span.ascentPt);
    descentPt = Math.max(descentPt, span.descentPt);
    isTight &&= span.horizontalInkBoundsAreTight;
    hasInk &&= span.inkBounds !== undefined;
    // This must come before the advance is added, for a span's ink counts from its own start.
    // After 20 pt, a span whose ink begins at −1 begins at 19 in the whole.
    if (span.inkBounds) inkBounds = uniteInk(inkBounds, span.inkBounds, advancePt);
    advancePt += span.advancePt;
  }
  return {
    advancePt,
    ascentPt,
    descentPt,
    inkBounds: hasInk ? inkBounds : undefined,
    horizontalInkBoundsAreTight: hasInk && isTight,
    spans,
  };
}

/**
 * Only the sides are shifted, as the spans share a baseline. Starting from −Infinity instead of 0
 * keeps negative values: if all ink ends 3 pt above the baseline, the descent stays −3.
 */
function uniteInk(ink: InkBounds | undefined, added: InkBounds, shiftPt: number): InkBounds {
  return {
    xMinPt: Math.min(ink?.xMinPt ?? Infinity, added.xMinPt + shiftPt),
    xMaxPt: Math.max(ink?.xMaxPt ?? -Infinity, added.xMaxPt + shiftPt),
    ascentPt: Math.max(ink?.ascentPt ?? -Infinity, added.ascentPt),
    descentPt: Math.max(ink?.descentPt ?? -Infinity, added.descentPt),
  };
}

function clustersOf(
  spans: readonly ShapedSpan[],
  prefixAdvances: (span: ShapedSpan, ends: readonly number[]) => readonly number[],
): ShapedCluster[] {
  const clusters: ShapedCluster[] = [];
  let before = 0;
  for (const span of spans) {
    // The offsets are those between graphemes; the end of the text is added to close the last one.
    const ends = [...graphemeClusterOffsets(span.text), span.text.length];
    let start = span.start;
    let offsetPt = before;
    for (const [index, advance] of prefixAdvances(span, ends).entries()) {
      const end = span.start + ends[index]!;
      const next = before + advance;
      // Prefix widths become single widths by subtraction. With prefixes of 5 and 12 pt in a span
      // that begins at 30, the clusters stand at 30 and 35 and are 5 and 7 wide.
      clusters.push({ range: { start, end }, offsetPt, advancePt: next - offsetPt });
      start = end;
      offsetPt = next;
    }
    before += span.advancePt;
  }
  return clusters;
}

/**
 * Everything remembered for one format. The two maps of faces go by slot, the other two by the
 * exact text.
 */
interface KnownFormat {
  readonly faces: Map<FontSlot, ResolvedFace>;
  readonly eastAsianFaces: Map<FontSlot, ResolvedFace>;
  readonly shapes: Map<string, ShapedText>;
  readonly clusterLists: Map<string, readonly ShapedCluster[]>;
}

/**
 * What has been shaped, by its format and its text. The format is looked up where it changes:
 * most texts are asked about right after their neighbours.
 */
class KnownShapes {
  readonly #formats = new Map<string, KnownFormat>();
  readonly #fontKeys = createFontKeys();
  /**
   * Spares building a key for requests that follow one another in one format.
   */
  #last: { readonly request: ShapeRequest; readonly format: KnownFormat } | undefined;
  #count = 0;

  inFormat(request: ShapeRequest): KnownFormat {
    // Objects are compared by identity here. Equal fonts in another object fail this test, but
    // still find the same format by its key.
    if (this.#last && isSameFormat(this.#last.request, request)) return this.#last.format;
    const key = formatKey(request, this.#fontKeys(request));
    const format = this.#formats.get(key) ?? createFormat();
    this.#formats.set(key, format);
    this.#last = { request, format };
    return format;
  }

  add<Found>(list: Map<string, Found>, text: string, found: Found): Found {
    if (this.#count >= SHAPES_KEPT) {
      // Callers may still hold a map from before. They can finish with it, but what they add there
      // is not found again. `#last` has to go too, or it would keep such a map in use.
      this.#formats.clear();
      this.#last = undefined;
      this.#count = 0;
    }
    this.#count += 1;
    list.set(text, found);
    return found;
  }
}

function createFormat(): KnownFormat {
  return {
    faces: new Map(),
    eastAsianFaces: new Map(),
    shapes: new Map(),
    clusterLists: new Map(),
  };
}

/**
 * Gives each distinct set of four family names a number. It is remembered by the `fonts` object,
 * so that object must not be changed once it has been used.
 */
function createFontKeys(): (request: FontSelection) => number {
  const numbers = new Map<string, number>();
  const known = new WeakMap<object, Omit<FontSelection, "weight" | "style"> & { number: number }>();

  return (request) => {
    const { fonts, themeFonts, themeFontPresence } = request;
    const last = known.get(fonts);
    if (last?.themeFonts === themeFonts && last?.themeFontPresence === themeFontPresence) {
      // Without a `last` the comparison above also succeeds if the request has no theme, hence
      // this second question.
      if (last) return last.number;
    }
    // These are the names after the theme has been applied, so a font from the theme and the same
    // one from the run get one number.
    const names = fontSlots.map((slot) => slotFontFamily(request, slot)).join("\0");
    // The size is the next free number, because nothing is ever removed from this map.
    const number = numbers.get(names) ?? numbers.size;
    numbers.set(names, number);
    known.set(fonts, { fonts, themeFonts, themeFontPresence, number });
    return number;
  };
}

/** The key holds all that can change a result. */
function formatKey(request: ShapeRequest, fontKey: number): string {
  const { canvasLanguagePin: pin, faceText } = request;
  let key = `${fontKey} ${request.fontSizePt} ${request.weight} ${request.style}`;
  // No spacing and a spacing of 0 share a key, as they are measured alike.
  if (request.letterSpacingPt) key += ` s${request.letterSpacingPt}`;
  // Kerning has three states: left open, on and off. The open one is passed to the measurer as it
  // is and needs a key of its own.
  if (request.kerning !== undefined) key += request.kerning ? " k" : " u";
  if (request.complexScript) key += " c";
  if (request.joinsPrevious) key += " <";
  if (request.joinsNext) key += " >";
  if (request.verticalForms) key += " v";
  if (request.fontHint === "eastAsia") key += " h";
  // Faces depend only on whether this text has East Asian characters. Its wording is left out, so
  // slices of many texts share their results.
  if (faceText !== undefined) key += hasEastAsianText(faceText) ? " F" : " f";
  if (request.language) key += ` l${request.language}`;
  if (request.eastAsiaLanguage) key += ` e${request.eastAsiaLanguage}`;
  if (request.complexScriptLanguage) key += ` b${request.complexScriptLanguage}`;
  // Null is written into the key, as it means no language, while undefined lets `eastAsiaLanguage`
  // apply.
  if (request.canvasEastAsiaLanguage !== undefined) key += ` d${request.canvasEastAsiaLanguage}`;
  if (pin) key += ` p${pin.group} ${pin.lang} ${pin.route}`;
  return key;
}

/** The span's own text, in the forms that its neighbours ask for. */
function joinedText(
  { text, start, end }: Span,
  { joinsPrevious, joinsNext, text: whole }: ShapeRequest,
): string {
  // Only the outer spans touch a neighbouring text: the first may be joined in front, the last
  // behind.
  return withJoiners(text, {
    joinsPrevious: joinsPrevious && start === 0,
    joinsNext: joinsNext && end === whole.length,
  });
}

/**
 * Compares all of a request but its text. A member that can change a result must be added both
 * here and in `formatKey`: a missing one would hand out shapes of another format, while a needless
 * difference costs only the building of a key.
 */
function isSameFormat(one: ShapeRequest, other: ShapeRequest): boolean {
  return (
    one.fonts === other.fonts &&
    one.themeFonts === other.themeFonts &&
    one.themeFontPresence === other.themeFontPresence &&
    one.fontSizePt === other.fontSizePt &&
    one.weight === other.weight &&
    one.style === other.style &&
    one.letterSpacingPt === other.letterSpacingPt &&
    one.kerning === other.kerning &&
    one.complexScript === other.complexScript &&
    one.verticalForms === other.verticalForms &&
    one.fontHint === other.fontHint &&
    one.faceText === other.faceText &&
    one.language === other.language &&
    one.eastAsiaLanguage === other.eastAsiaLanguage &&
    one.complexScriptLanguage === other.complexScriptLanguage &&
    one.canvasEastAsiaLanguage === other.canvasEastAsiaLanguage &&
    one.canvasLanguagePin === other.canvasLanguagePin &&
    one.joinsPrevious === other.joinsPrevious &&
    one.joinsNext === other.joinsNext
  );
}
