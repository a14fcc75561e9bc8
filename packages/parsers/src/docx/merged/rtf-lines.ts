// The words of a text in the Rich Text Format.

/** Groups whose content is no text of the page. */
const silent: ReadonlySet<string> = new Set(
  (
    "fonttbl colortbl stylesheet info pict header headerl headerr headerf footer footerl footerr " +
    "footerf xe tc fldinst objdata listtable listoverridetable themedata filetbl revtbl"
  ).split(" "),
);
const endings: ReadonlySet<string> = new Set(["par", "line", "row", "sect", "page"]);
const words: ReadonlyMap<string, string> = new Map([
  ["tab", "\t"],
  ["cell", "\t"],
  ["emdash", "\u2014"],
  ["endash", "\u2013"],
  ["lquote", "\u2018"],
  ["rquote", "\u2019"],
  ["ldblquote", "\u201c"],
  ["rdblquote", "\u201d"],
  ["bullet", "\u2022"],
]);
/**
 * A backslash before one of these signs stands for the letter given here. Any other sign adds
 * nothing.
 */
const letters: ReadonlyMap<string, string> = new Map([
  ["~", "\u00a0"],
  ["_", "\u2011"],
  ["\\", "\\"],
  ["{", "{"],
  ["}", "}"],
]);

/**
 * What an opening brace saves and its closing brace brings back, so a silent group silences the
 * groups inside it as well. The decoder is not part of it and holds until the next `ansicpg`.
 */
interface Group {
  readonly isSilent: boolean;
  /** How many letters follow a sign for those who don't know it. */
  readonly copies: number;
}

/**
 * Some alternative matches at every position, so the sticky search stops only at the end. The one
 * space after a word belongs to the word, and bare line breaks add nothing.
 */
const token =
  /\\([a-z]{1,32})(-?\d{1,10})? ?|\\'([\da-f]{2})|\\([^a-z])|([{}])|([^\\{}\r\n]+)|[\r\n]+|\\/giy;

/** `text` has a letter for each byte. */
export function rtfLines(text: string): readonly string[] {
  const lines: string[] = [];
  const outer: Group[] = [];
  let group: Group = { isSilent: false, copies: 1 };
  let decoder = usualDecoder;
  let line = "";
  // Bytes wait here until something else follows, since sets such as shift_jis may need two of
  // them for one letter.
  let bytes: number[] = [];
  let toSkip = 0;
  const flush = () => {
    if (bytes.length > 0) line += decoder.decode(Uint8Array.from(bytes));
    bytes = [];
  };
  const add = (written: string) => {
    flush();
    if (!group.isSilent) line += written;
  };
  const endLine = () => {
    flush();
    if (group.isSilent) return;
    // Each cell leaves a tab behind it, so a row read as "a\tb\t" becomes "a\tb".
    lines.push(line.replace(/\t$/, ""));
    line = "";
  };
  token.lastIndex = 0;
  for (let found = token.exec(text); found; found = token.exec(text)) {
    const [, word, value, byte, sign, brace, plain] = found;
    if (plain !== undefined) {
      add(plain.slice(toSkip));
      toSkip = Math.max(0, toSkip - plain.length);
    } else if (byte !== undefined) {
      if (toSkip > 0) toSkip -= 1;
      else if (!group.isSilent) bytes.push(Number.parseInt(byte, 16));
    } else if (brace === "{") {
      flush();
      outer.push(group);
    } else if (brace === "}") {
      flush();
      group = outer.pop() ?? group;
      // A substitute never reaches beyond the group it stands in.
      toSkip = 0;
    } else if (sign === "*") group = { ...group, isSilent: true };
    else if (sign === "\r" || sign === "\n") endLine();
    else if (sign !== undefined) add(letters.get(sign) ?? "");
    else if (word === "u") {
      // Numbers above 32767 may be written as negative: -3913 becomes 61623.
      add(String.fromCharCode(Number(value) & 0xffff));
      toSkip = group.copies;
    } else if (word === "uc") group = { ...group, copies: Number(value ?? 1) };
    else if (word === "bin") token.lastIndex += Math.max(0, Number(value ?? 0));
    else if (word === "ansicpg") decoder = decoderOf(Number(value)) ?? decoder;
    else if (word !== undefined && silent.has(word)) group = { ...group, isSilent: true };
    else if (word !== undefined && endings.has(word)) endLine();
    else if (word !== undefined) add(words.get(word) ?? "");
  }
  flush();
  // Text may stop without an ending word.
  if (line !== "") lines.push(line);
  return lines;
}

const usualDecoder = new TextDecoder("windows-1252");
const otherSets: ReadonlyMap<number, string> = new Map([
  [932, "shift_jis"],
  [936, "gbk"],
  [949, "euc-kr"],
  [950, "big5"],
  [10000, "macintosh"],
  [65001, "utf-8"],
]);

function decoderOf(codePage: number): typeof usualDecoder | undefined {
  // The constructor throws for a name it doesn't know, and the caller then keeps the decoder it
  // has.
  try {
    return new TextDecoder(otherSets.get(codePage) ?? `windows-${codePage}`);
  } catch {
    return undefined;
  }
}
