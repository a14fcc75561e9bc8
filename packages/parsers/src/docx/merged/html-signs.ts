// Signs that web pages write by a name or number: "&eacute;", "&#8217;".

import { codePageDecoder } from "../../source/code-pages.ts";

/** Those from U+00A0 on, in their order. */
const latinNames = (
  "nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn " +
  "sup2 sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave " +
  "Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml " +
  "ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN " +
  "szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave " +
  "iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute " +
  "ucirc uuml yacute thorn yuml"
).split(" ");

/** From U+0391 on, and 32 further the small ones. There are two small forms of sigma. */
const greekNames = (
  "Alpha Beta Gamma Delta Epsilon Zeta Eta Theta Iota Kappa Lambda Mu Nu Xi Omicron Pi Rho " +
  "sigmaf Sigma Tau Upsilon Phi Chi Psi Omega"
).split(" ");

/**
 * Places are codes here too: "Alpha" at 0 gives U+0391 and, as "alpha", U+03B1. "sigmaf" at 17
 * gives only the small U+03C2, as U+0391 + 17 is a code without a letter; it also keeps "Sigma" at
 * its right place, 18. Capitals matter in the keys: "Dagger" and "dagger" are two signs.
 */
const signs: ReadonlyMap<string, string> = new Map([
  ...greekNames.flatMap((name, at): [string, string][] => [
    ...(name === "sigmaf" ? [] : [[name, String.fromCharCode(0x391 + at)] as [string, string]]),
    [name.toLowerCase(), String.fromCharCode(0x3b1 + at)],
  ]),
  ...latinNames.map((name, at): [string, string] => [name, String.fromCharCode(0xa0 + at)]),
  ...Object.entries({
    amp: "&",
    lt: "<",
    gt: ">",
    quot: '"',
    apos: "'",
    ndash: "\u2013",
    mdash: "\u2014",
    lsquo: "\u2018",
    rsquo: "\u2019",
    sbquo: "\u201a",
    ldquo: "\u201c",
    rdquo: "\u201d",
    bdquo: "\u201e",
    bull: "\u2022",
    hellip: "\u2026",
    euro: "\u20ac",
    trade: "\u2122",
    ensp: "\u2002",
    emsp: "\u2003",
    thinsp: "\u2009",
    zwnj: "\u200c",
    zwj: "\u200d",
    lrm: "\u200e",
    rlm: "\u200f",
    dagger: "\u2020",
    Dagger: "\u2021",
    permil: "\u2030",
    prime: "\u2032",
    Prime: "\u2033",
    lsaquo: "\u2039",
    rsaquo: "\u203a",
    larr: "\u2190",
    uarr: "\u2191",
    rarr: "\u2192",
    darr: "\u2193",
    harr: "\u2194",
    rArr: "\u21d2",
    hArr: "\u21d4",
    part: "\u2202",
    sum: "\u2211",
    minus: "\u2212",
    radic: "\u221a",
    infin: "\u221e",
    int: "\u222b",
    asymp: "\u2248",
    ne: "\u2260",
    equiv: "\u2261",
    le: "\u2264",
    ge: "\u2265",
  }),
]);

/** Where old pages have the signs of their set, others have none. */
const decodeOlder = codePageDecoder(1252);

function signOf(code: number): string {
  // Unicode has only control characters in this range. "&#146;" is byte 0x92, which code page 1252
  // has as a closing quotation mark.
  if (code >= 0x80 && code < 0xa0) return decodeOlder(Uint8Array.of(code));
  // Zero and numbers past the last code point become U+FFFD; `String.fromCodePoint` would throw on
  // the latter.
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : "\ufffd";
}

/**
 * Goes over the text once and doesn't read its own results again: "&amp;lt;" becomes "&lt;", not
 * "<". Without its semicolon a sign stays as written.
 */
export function decodeSigns(text: string): string {
  return text.replace(
    /&(?:#x([\da-f]{1,6})|#(\d{1,7})|([a-z][a-z\d]{1,7}));/gi,
    (whole, ...found) => {
      // `replace` passes the three groups first, then the offset and the whole text, which are
      // dropped here. Just one of the groups is set.
      const [hexadecimal, decimal, name] = found as (string | undefined)[];
      // The pattern takes letters of either case, but the look-up is exact, so an unknown
      // "&EACUTE;" stays as written.
      if (name !== undefined) return signs.get(name) ?? whole;
      return signOf(hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal));
    },
  );
}
