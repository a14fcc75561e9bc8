// The fonts that an open document has from its font sources. For each family that the machine
// lacks the sources are asked in their order, and only the faces with characters of the text
// are fetched. Faces stand under names of their own, which lists name before the family's; they
// leave the page with the document. What isn't there in time, the text does without.

import { fontSourceLimitError } from "../../errors/coded-errors.ts";
import { getOrMake } from "../../get-or-make.ts";
import { type CjkLanguage, scriptFamilies } from "../cjk-language.ts";
import { cssString } from "../css-family.ts";
import type { FaceNames } from "../face-names.ts";
import { fontFamilyKey } from "../family-key.ts";
import { genericFamilyKeywords, parseFontFamilyList } from "../family-list.ts";
import type { FaceStyle } from "../font-metric-profile.ts";
import { defaultFontSet } from "../font-set.ts";
import { InstalledFamilyFilter } from "../installed-family-filter.ts";
import type { FontNeed } from "../stand-in-fonts.ts";
import { scriptConditionHolds } from "../substitution-scripts.ts";
import type { SfntMetrics } from "../tables/sfnt-metrics.ts";
import { type FaceHold, holdFace } from "./face-holds.ts";
import {
  type FontFaceDeclaration,
  type FontSourceDescriptor,
  normalizeFontSources,
} from "./font-sources.ts";
import { type AskedFamily, declarationsFor } from "./source-declarations.ts";
import { digestOf } from "./text-digest.ts";

export interface SourceFace {
  readonly requestedFamily: string;
  /** The page knows the face under this name. */
  readonly resolvedFamily: string;
  readonly source: "local";
  readonly weight: number;
  readonly style: FaceStyle;
}

export interface SourceFaceMetrics {
  readonly face: SourceFace;
  readonly metrics: SfntMetrics;
}

/** How long the text waits for its faces. */
const DEADLINE_MS = 5000;
const MOST_FAMILIES = 256;

interface Wanted extends AskedFamily {
  readonly text: string;
}

interface Claim {
  readonly source: FontSourceDescriptor;
  readonly declarations: readonly FontFaceDeclaration[];
}

export class SourceFonts {
  /** Leads from a family's key to the name under which its faces are registered. */
  readonly names = new Map<string, string>();
  /** The names of faces for scripts that few fonts have. */
  readonly fallbackNames = new Set<string>();
  readonly faces: SourceFace[] = [];
  /** What the files say about the height of lines; one face may come in many files. */
  readonly metrics: SourceFaceMetrics[] = [];
  readonly #sources: readonly FontSourceDescriptor[];
  readonly #installed = new InstalledFamilyFilter();
  readonly #closing = new AbortController();
  readonly #questions = new Map<string, Promise<Claim | undefined>>();
  readonly #claims = new Map<string, Claim>();
  readonly #settled = new Set<FontFaceDeclaration>();
  readonly #held: FaceHold[] = [];
  readonly #warned = new Set<string>();

  constructor(fonts: unknown) {
    this.#sources = normalizeFontSources(fonts);
  }

  get hasSources(): boolean {
    return this.#sources.length > 0;
  }

  /**
   * Ends when the faces are there, or when the text can wait no longer. The language is that of
   * ideographs whose text does not say it.
   */
  async ensure(needs: Iterable<FontNeed>, language?: CjkLanguage): Promise<void> {
    if (!this.hasSources || !defaultFontSet()) return;
    const signal = AbortSignal.any([this.#closing.signal, AbortSignal.timeout(DEADLINE_MS)]);
    const all = [...needs];
    const authored = collectWanted(all);
    const wanted = await this.#withoutInstalled(
      [...authored, ...fallbacksFor(all, authored, language)],
      signal,
    );
    const failures: string[] = [];
    const fail = (family: string, error: unknown) => {
      const key = fontFamilyKey(family);
      if (this.#closing.signal.aborted || this.#warned.has(key)) return;
      this.#warned.add(key);
      const reason = signal.aborted ? "timed out" : error instanceof Error ? error.message : error;
      failures.push(`${family} (${reason})`);
    };
    await Promise.all(
      wanted.map(async (one) => {
        try {
          await inTime(this.#load(one, signal), signal);
        } catch (error) {
          if (!one.isFallback) fail(one.family, error);
        }
      }),
    );
    if (failures.length === 0) return;
    console.warn(
      `[ooxml] failed to preload web font(s): ${failures.join(", ")}; falling back to system fonts (text may shift or differ).`,
    );
  }

  /** The names of faces for text outside the document's own. */
  async faceNames(needs: readonly FontNeed[]): Promise<FaceNames> {
    await this.ensure(needs);
    return this.names;
  }

  rewriteFamilies(families: string): string {
    return nameSourceFaces(families, this);
  }

  release(): void {
    this.#closing.abort();
    for (const face of this.#held.splice(0)) face.release();
    this.names.clear();
    this.fallbackNames.clear();
  }

  /** When the machine doesn't answer in time, all are late, and told of as such. */
  async #withoutInstalled(
    wanted: readonly Wanted[],
    signal: AbortSignal,
  ): Promise<readonly Wanted[]> {
    const demand = { families: wanted.map(({ family }) => family) };
    const { families } = await inTime(this.#installed.exclude(demand), signal).catch(() => demand);
    const missing = new Set(families);
    return wanted.filter(({ family }) => missing.has(family));
  }

  async #load(wanted: Wanted, signal: AbortSignal): Promise<void> {
    const { family, isFallback } = wanted;
    const key = fontFamilyKey(family);
    const claim = this.#claims.get(key) ?? (await this.#askOnce(wanted, signal));
    if (!claim) return;
    const { source } = claim;
    const codes = sortedCodes(wanted.text);
    const needed = claim.declarations.filter(
      (face) => !this.#settled.has(face) && coversAny(face.unicodeRange, codes),
    );
    for (const face of needed) this.#settled.add(face);
    const name = registeredName(source, key);
    const loadFace = async (declaration: FontFaceDeclaration) => {
      const face = holdFace(declaration, name, source);
      const metricsAt = await inTime(face.loaded, signal).catch((error: unknown) => {
        face.release();
        throw error;
      });
      if (signal.aborted) {
        face.release();
        return;
      }
      this.#held.push(face);
      this.names.set(key, name);
      if (isFallback) this.fallbackNames.add(name);
      for (const weight of weightsOf(declaration)) {
        const style = declaration.style?.startsWith("normal") === false ? "italic" : "normal";
        const known = this.faces.find(
          (other) =>
            other.resolvedFamily === name && other.weight === weight && other.style === style,
        );
        const names = { requestedFamily: family, resolvedFamily: name };
        const own = known ?? { ...names, source: "local", weight, style };
        if (!known) this.faces.push(own);
        const metrics = metricsAt?.(weight, style === "italic");
        if (metrics) this.metrics.push({ face: own, metrics });
      }
    };
    const outcomes = await Promise.allSettled(needed.map(loadFace));
    const failure = outcomes.find(({ status }) => status === "rejected");
    if (failure?.status === "rejected") throw failure.reason;
  }

  /** Asks again only when a text comes in a script for which other families may stand in. */
  async #askOnce(wanted: Wanted, signal: AbortSignal): Promise<Claim | undefined> {
    const { family, text } = wanted;
    const key = fontFamilyKey(family);
    const standIns = this.#sources.map((source) => substitutesOf(source, family, text));
    const question = JSON.stringify([key, standIns]);
    if (!this.#questions.has(question) && this.#questions.size >= MOST_FAMILIES) {
      throw fontSourceLimitError("families", MOST_FAMILIES, this.#questions.size + 1);
    }
    const pending = getOrMake(this.#questions, question, () => this.#claim(wanted, signal));
    const answer = await inTime(pending, signal).catch((error: unknown) => {
      // Whoever didn't answer in time isn't waited for again.
      this.#questions.set(question, Promise.resolve(undefined));
      throw error;
    });
    // Text in another script may have had its answer sooner.
    const claim = this.#claims.get(key) ?? answer;
    if (claim) this.#claims.set(key, claim);
    return claim;
  }

  /** The first source counts that has the family, or one that may stand in for it. */
  async #claim(wanted: Wanted, signal: AbortSignal): Promise<Claim | undefined> {
    const { family, text } = wanted;
    for (const source of this.#sources) {
      const names = [family, ...substitutesOf(source, family, text)];
      const declarations = await declarationsFor(source, names, wanted, signal);
      for (const name of names) {
        const own = declarations.filter(
          (face) => fontFamilyKey(face.family) === fontFamilyKey(name),
        );
        if (own.length > 0) return { source, declarations: own };
      }
    }
    return undefined;
  }
}

export type SourceFaceNames = Pick<SourceFonts, "names" | "fallbackNames">;

/**
 * The same list with the document's own faces before the families that they are of, and at its
 * end those that have what no other does.
 */
export function nameSourceFaces(
  families: string,
  { names, fallbackNames }: SourceFaceNames,
): string {
  if (names.size === 0) return families;
  return (parseFontFamilyList(families) ?? [])
    .flatMap(({ text, name, generic }) => {
      const own = generic ? undefined : names.get(fontFamilyKey(name));
      return own === undefined ? [text] : [cssString(own), text];
    })
    .concat(Array.from(fallbackNames, cssString))
    .join(", ");
}

function collectWanted(needs: Iterable<FontNeed>): Wanted[] {
  const wanted = new Map<string, { family: string; characters: Set<string> }>();
  for (const { families, text } of needs) {
    for (const family of families) {
      const key = fontFamilyKey(family ?? "");
      if (!family || key === "" || genericFamilyKeywords.has(key)) continue;
      const make = () => ({ family: family.trim(), characters: new Set<string>() });
      const { characters } = getOrMake(wanted, key, make);
      for (const character of text) characters.add(character);
    }
  }
  return Array.from(wanted.values(), ({ family, characters }) => ({
    family,
    text: [...characters].join(""),
  }));
}

function fallbacksFor(
  needs: readonly FontNeed[],
  authored: readonly Wanted[],
  language?: CjkLanguage,
): Wanted[] {
  const characters = new Set(authored.flatMap(({ text }) => [...text]));
  const text = [...characters].filter((character) => character > "\u024f").join("");
  const known = new Set(authored.map(({ family }) => fontFamilyKey(family)));
  const families = new Set(scriptFamilies(text, language));
  for (const { text: own, cjkLanguage } of needs) {
    if (cjkLanguage)
      for (const family of scriptFamilies(own, cjkLanguage, true)) families.add(family);
  }
  return [...families]
    .filter((family) => !known.has(fontFamilyKey(family)))
    .map((family) => ({ family, text, isFallback: true }));
}

function substitutesOf({ substitutions = [] }: FontSourceDescriptor, family: string, text: string) {
  return substitutions
    .filter((rule) => fontFamilyKey(rule.for) === fontFamilyKey(family))
    .filter(({ script }) => script === undefined || scriptConditionHolds(script, text, "any"))
    .map((rule) => rule.use);
}

const sourceDigests = new WeakMap<FontSourceDescriptor, string>();
const serials = new WeakMap<object, number>();
let lastSerial = 0;

/** Documents whose sources say the same share their faces. */
function registeredName(source: FontSourceDescriptor, key: string): string {
  const digest = getOrMake(sourceDigests, source, () => digestOf(textOf(source)));
  return `ooxml-font-source-${digestOf(digest + key)}`;
}

/** Functions and files that are there already have a number in it: only addresses are fetched. */
function textOf(source: FontSourceDescriptor): string {
  return JSON.stringify({ credentials: "same-origin", ...source }, (_name, value: unknown) => {
    if (typeof value !== "function" && !(value instanceof ArrayBuffer)) return value;
    return { serial: getOrMake(serials, value, () => ++lastSerial) };
  });
}

/** Functions of the page need not heed the signal. */
function inTime<Value>(work: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    const end = () => reject(signal.reason);
    if (signal.aborted) end();
    signal.addEventListener("abort", end, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener("abort", end));
  });
}

/**
 * Documents ask for two weights. These are the ones among them that a face has, or else its
 * own.
 */
function weightsOf({ weight = "400" }: FontFaceDeclaration): number[] {
  const [first = 400, last = first] = weight
    .replace("normal", "400")
    .replace("bold", "700")
    .split(/\s+/)
    .map(Number)
    .filter(Number.isFinite);
  const usual = [400, 700].filter((one) => first <= one && one <= last);
  return usual.length > 0 ? usual : [first];
}

export function sortedCodes(text: string): Uint32Array {
  return Uint32Array.from(text, (character) => character.codePointAt(0)!).sort();
}

/** Whether a face with these ranges has any of the characters, which are in their order. */
export function coversAny(unicodeRange: string | undefined, codes: Uint32Array): boolean {
  if (!unicodeRange) return true;
  return unicodeRange.split(",").some((range) => {
    const [first = "", last = first] = range.trim().replace(/^u\+/i, "").split("-");
    const end = Number.parseInt(last.replaceAll("?", "F"), 16);
    const next = codes[firstFrom(codes, Number.parseInt(first.replaceAll("?", "0"), 16))];
    return next !== undefined && next <= end;
  });
}

/** The place of the first one that isn't smaller. */
function firstFrom(codes: Uint32Array, least: number): number {
  let [from, to] = [0, codes.length];
  while (from < to) {
    const middle = (from + to) >>> 1;
    if (codes[middle]! < least) from = middle + 1;
    else to = middle;
  }
  return from;
}
