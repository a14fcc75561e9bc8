// Text in a symbol font is stored as byte codes, or as the same codes shifted into
// the private-use area at U+F000. Where the font is missing, each such character
// becomes the ordinary text that shows the same sign.

import { alternateSymbols, primarySymbols, type SymbolFontKey } from "./symbol-encoding.ts";

/** What the canvas can tell about a text. Each may have no answer. */
export interface SymbolProbes {
  /** The font itself draws the character. */
  readonly native?: ((character: string) => boolean | undefined) | undefined;
  /** The text machinery leaves the private-use character as it is. */
  readonly keepsShifted?: ((character: string) => boolean | undefined) | undefined;
  /** The text is drawn in the text's colour, not as a colour picture. */
  readonly monochrome?: ((text: string) => boolean | undefined) | undefined;
}

export interface SymbolRun {
  readonly text: string;
  /** The text is ordinary Unicode text and needs an ordinary font. */
  readonly mapped: boolean;
}

const SHIFT = 0xf000;
const asText = "\ufe0e";
const emoji = /(?![#*0-9])\p{Emoji}/u;
const emojiPresentation = /\p{Emoji_Presentation}/u;
const brackets = new Set("()<>[]{}«»");

export function symbolFontKey(family: string): SymbolFontKey | undefined {
  const key = family.trim().toLowerCase();
  return Object.hasOwn(primarySymbols, key) ? (key as SymbolFontKey) : undefined;
}

export function isSymbolFont(family: string): boolean {
  return symbolFontKey(family) !== undefined;
}

export function mapSymbolFontText(text: string, family: string, probes?: SymbolProbes): string {
  return mapSymbolFontRuns(text, family, probes)
    .map((run) => run.text)
    .join("");
}

export function mapSymbolFontRuns(
  text: string,
  family: string,
  probes: SymbolProbes = {},
): SymbolRun[] {
  const key = symbolFontKey(family);
  if (text === "" || !(key || hasShiftedSigns(text))) return [{ text, mapped: false }];
  const runs: SymbolRun[] = [];
  for (const character of text) {
    const own = (key ? mapLetter(character, key, probes) : plainLetter(character, probes)) ?? {
      text: character,
      mapped: false,
    };
    const last = runs.at(-1);
    if (last?.mapped === own.mapped) {
      runs[runs.length - 1] = { text: last.text + own.text, mapped: own.mapped };
    } else {
      runs.push(own);
    }
  }
  return runs;
}

/** Whoever types a no-break space means one, and no sign that the font has in its place. */
function mapLetter(
  character: string,
  key: SymbolFontKey,
  probes: SymbolProbes,
): SymbolRun | undefined {
  if (character === "\u00a0") return { text: character, mapped: true };
  return mapSymbolFontChar(character, key, probes);
}

/** Any font may have them; what they show is known of few fonts only. */
export function hasShiftedSigns(text: string): boolean {
  return /[\uf020-\uf0ff]/.test(text);
}

/** What an unknown font would show is the letter that was typed, such as a bar code's digit. */
function plainLetter(character: string, { native }: SymbolProbes): SymbolRun | undefined {
  const symbol = readSymbol(character);
  if (!symbol?.isShifted || native?.(character) !== false) return undefined;
  return { text: String.fromCodePoint(symbol.code), mapped: false };
}

/** Nothing when the character stays as it is. */
export function mapSymbolFontChar(
  character: string,
  key: SymbolFontKey,
  probes: SymbolProbes = {},
): SymbolRun | undefined {
  const symbol = readSymbol(character);
  if (!symbol) return undefined;
  const { code, isShifted } = symbol;
  const primary = primarySymbols[key]().get(code);
  const alternate = alternateSymbols[key]?.().get(code);
  if ([primary, alternate].every((text) => text === undefined || text === character)) {
    return undefined;
  }

  const isNative = probes.native?.(character);
  if (isNative) {
    // Text machinery mirrors and pairs brackets; in their shifted form it lets them be.
    if (isShifted || !brackets.has(character)) return undefined;
    const shifted = String.fromCodePoint(SHIFT + code);
    if (probes.keepsShifted?.(shifted) !== false) return { text: shifted, mapped: false };
  }

  const replacement = isNative === undefined ? alternate : primary;
  if (replacement === undefined || replacement === character) return undefined;
  if (!emoji.test(replacement)) {
    return probes.monochrome?.(replacement) === false
      ? undefined
      : { text: replacement, mapped: true };
  }
  const text = replacement + asText;
  const isMonochrome =
    probes.monochrome?.(text) ?? (isNative === undefined && !emojiPresentation.test(replacement));
  return isMonochrome ? { text, mapped: true } : undefined;
}

function readSymbol(character: string): { code: number; isShifted: boolean } | undefined {
  const codePoint = character.codePointAt(0) ?? 0;
  const isShifted = codePoint >= 0xf020 && codePoint <= 0xf0ff;
  const code = isShifted ? codePoint - SHIFT : codePoint;
  return code >= 0x20 && code <= 0xff ? { code, isShifted } : undefined;
}
