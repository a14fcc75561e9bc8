// The words of a web page. Each block of it is a line; what a browser doesn't show is left out.

const silent: ReadonlySet<string> = new Set(["script", "style", "title", "template", "noscript"]);
const blocks: ReadonlySet<string> = new Set(
  (
    "address article aside blockquote body br caption center dd div dl dt fieldset figcaption " +
    "figure footer form h1 h2 h3 h4 h5 h6 header hr li main nav ol option p pre section table tr ul"
  ).split(" "),
);
const cells: ReadonlySet<string> = new Set(["td", "th"]);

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

/**
 * A name's place in latinNames is its code: "nbsp" at 0 gives U+00A0, "iexcl" at 1 gives U+00A1.
 * Adding or dropping a name there shifts all that follow.
 */
const signs: ReadonlyMap<string, string> = new Map([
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
  }),
]);

/**
 * Goes from "<" to "<", handing the text between to `add` and letting the name of each mark decide
 * what happens to the line. Names are sought in `lower` and text is cut from `page`, so both must
 * keep the same length.
 */
export function htmlLines(page: string): readonly string[] {
  // Other letters may have more than one small one.
  const lower = page.replace(/[A-Z]+/g, (letters) => letters.toLowerCase());
  const lines: string[] = [];
  let line: string[] = [];
  // Holds from one `add` to the next, so "a <b> b</b>" gives "a b" with a single space, and no
  // line begins with one.
  let isBehindSpace = true;
  const endLine = () => {
    const text = line.join("");
    // Blocks that hold no text leave no empty line behind.
    if (text !== "") lines.push(/[ \t]$/.test(text) ? text.slice(0, -1) : text);
    line = [];
    isBehindSpace = true;
  };
  const add = (text: string) => {
    const words = text.replace(/[ \t\r\n\f]+/g, " ");
    const added = isBehindSpace && words.startsWith(" ") ? words.slice(1) : words;
    if (added === "") return;
    // Decoded only after spaces are joined, so a "&nbsp;" stays, and a "&lt;" can't begin a mark.
    line.push(decodeSigns(added));
    isBehindSpace = added.endsWith(" ");
  };
  let at = 0;
  while (at < page.length) {
    const start = page.indexOf("<", at);
    if (start < 0) break;
    add(page.slice(at, start));
    const isComment = page.startsWith("<!--", start);
    // Twenty characters are enough for the names in the sets above; a longer name is cut, but
    // matches none of them.
    const [, slash, name = ""] =
      /^<(\/?)([a-z][a-z\d]*)/.exec(lower.slice(start, start + 20)) ?? [];
    // A "<" that begins no mark is text: "1 < 2" stays as it is.
    if (!isComment && !name && !/^<[!?/]/.test(lower.slice(start, start + 2))) {
      add("<");
      at = start + 1;
      continue;
    }
    const end = page.indexOf(isComment ? "-->" : ">", start);
    at = end < 0 ? page.length : end + (isComment ? 3 : 1);
    if (silent.has(name) && !slash) {
      // Stops before the closing mark, which the next round reads like others. Without one, the
      // rest of the page is left out.
      const close = lower.indexOf(`</${name}`, at);
      at = close < 0 ? page.length : close;
    } else if (blocks.has(name)) endLine();
    else if (cells.has(name) && !slash && line.length > 0) {
      // The first cell of a row finds the line empty, since "tr" has just ended it, and gets no
      // tab.
      line.push("\t");
      isBehindSpace = true;
    }
  }
  add(page.slice(at));
  endLine();
  return lines;
}

function decodeSigns(text: string): string {
  return text.replace(
    /&(?:#x([\da-f]{1,6})|#(\d{1,7})|([a-z][a-z\d]{1,7}));/gi,
    (whole, ...found) => {
      const [hexadecimal, decimal, name] = found as (string | undefined)[];
      if (name !== undefined) return signs.get(name) ?? whole;
      const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal);
      // `String.fromCodePoint` throws beyond 0x10ffff, which seven decimal digits can exceed.
      return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : "\ufffd";
    },
  );
}
