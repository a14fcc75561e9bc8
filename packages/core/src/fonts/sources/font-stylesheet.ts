// Reads stylesheets that list the faces of fonts. The page's own parser does the work; what
// comes out is checked like anything else from outside.

import { fontSourceLimitError } from "../../errors/coded-errors.ts";
import { fetchWithin } from "./fetch-within.ts";
import {
  checkDeclarationCount,
  checkFontFaceDeclaration,
  type FontFaceDeclaration,
} from "./font-sources.ts";

const MOST_BYTES = 1024 * 1024;
/**
 * Anchored at both ends, so "woff2" and "truetype-variations" pass while "embedded-opentype" and
 * "svg" do not.
 */
const usableFormats = /^["']?(?:woff2?|truetype|opentype)(?:-variations)?["']?$/i;

export async function fetchFontStylesheet(
  url: string,
  credentials: RequestCredentials,
  signal: AbortSignal,
): Promise<readonly FontFaceDeclaration[]> {
  // Exactly 1048576 bytes still pass; one more gives the limit error.
  const { bytes, finalUrl } = await fetchWithin(url, credentials, signal, (observed) =>
    observed > MOST_BYTES ? fontSourceLimitError("stylesheet", MOST_BYTES, observed) : undefined,
  );
  if (!/^https?:/.test(finalUrl)) throw new Error("stylesheet redirected off http(s)");
  // Relative addresses in the sheet resolve against where the redirects ended, not against the
  // address first asked for.
  const declarations = parseFontFaceStylesheet(new TextDecoder().decode(bytes), finalUrl);
  if (declarations.length === 0) throw new Error("no usable @font-face rule");
  return declarations;
}

/** Rules without an address that can be used are left out. */
function parseFontFaceStylesheet(text: string, url: string): FontFaceDeclaration[] {
  const sheet = new CSSStyleSheet({ disabled: true });
  sheet.replaceSync(text);
  const declarations: FontFaceDeclaration[] = [];
  for (const rule of sheet.cssRules) {
    if (!(rule instanceof CSSFontFaceRule)) continue;
    const declaration = readRule(rule.style, url);
    if (!declaration) continue;
    declarations.push(declaration);
    // Checked after each push, so a sheet with too many faces stops here instead of being read to
    // its end. Rules left out don't count.
    checkDeclarationCount(declarations.length);
  }
  return declarations;
}

function readRule(
  style: { getPropertyValue(name: string): string },
  base: string,
): FontFaceDeclaration | undefined {
  const value = (name: string) => style.getPropertyValue(name).trim() || undefined;
  // The backreference takes off only a matching pair of quotes: "My Face" in quotes becomes My
  // Face.
  const family = value("font-family")?.replace(/^(["'])(.*)\1$/s, "$2");
  const source = firstSource(value("src") ?? "");
  if (!family || !source) return undefined;
  const face = {
    family,
    url: source,
    weight: value("font-weight"),
    style: value("font-style"),
    stretch: value("font-stretch"),
    unicodeRange: value("unicode-range"),
  };
  // A descriptor that the rule lacks is left out as a key, not handed on as undefined.
  const known = Object.fromEntries(Object.entries(face).filter(([, own]) => own !== undefined));
  try {
    return checkFontFaceDeclaration(known, "stylesheet @font-face", base);
  } catch (error) {
    // Only what is wrong with this rule; limits hold for the whole sheet.
    if (error instanceof TypeError) return undefined;
    throw error;
  }
}

/**
 * An address lands in one of three groups, by its quotes; the fourth holds the format, quotes
 * included. Entries with local() don't match.
 */
const sources =
  /url\((?:"((?:[^"\\]|\\.)*)"|'((?:[^'\\]|\\.)*)'|([^"')]*))\)\s*(?:format\(([^)]*)\))?/g;

/**
 * Takes the first entry with a usable format or none stated: for url(a.eot)
 * format("embedded-opentype"), url(b.woff) format("woff") that is b.woff.
 */
function firstSource(text: string): string | undefined {
  for (const [, double, single, plain, format] of text.matchAll(sources)) {
    if (format === undefined || usableFormats.test(format.trim())) {
      return (double ?? single ?? plain ?? "").replaceAll(/\\(.)/gs, "$1").trim() || undefined;
    }
  }
  return undefined;
}
