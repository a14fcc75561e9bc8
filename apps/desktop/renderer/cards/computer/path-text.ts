// Paths and file texts as a person reads them.

const unixHome = /^\/(?:Users|home)\/[^/]+(?=\/|$)/;
const windowsHome = /^[A-Za-z]:[\\/]Users[\\/][^\\/]+(?=[\\/]|$)/;

export function shortenHomePath(path: string): string {
  const trimmed = path.trim();
  if (unixHome.test(trimmed)) return trimmed.replace(unixHome, "~");
  return windowsHome.test(trimmed)
    ? trimmed.replace(windowsHome, "~").replaceAll("\\", "/")
    : trimmed;
}

export interface DisplayPath {
  readonly fileName: string;
  readonly dirPath: string;
  readonly shortenedPath: string;
  /** The path as it was given, only trimmed. */
  readonly fullPath: string;
}

export function splitDisplayPath(path: string): DisplayPath {
  const fullPath = path.trim();
  const shortenedPath = shortenHomePath(
    fullPath.replaceAll("\\", "/").replace(/(?<!\/)\/+$/, "") || fullPath,
  );
  const slash = shortenedPath.lastIndexOf("/");
  return {
    fileName: shortenedPath.slice(slash + 1),
    dirPath: slash < 0 ? "." : shortenedPath.slice(0, slash) || "/",
    shortenedPath,
    fullPath,
  };
}

const proseExtensions = ["md", "markdown", "txt", "text", "csv", "tsv", "rst", "org"];

/** Prose reads better in the face of a text than in that of code. */
export function isProseFile(path: string): boolean {
  const name = path.trim().split(/[\\/]/).at(-1) ?? "";
  const extension = /\.([A-Za-z\d]{1,12})$/.exec(name)?.[1]?.toLowerCase();
  return extension !== undefined && proseExtensions.includes(extension);
}

/** The line break at the end of a file opens no further line. */
export function splitLines(text: string): string[] {
  if (text === "") return [];
  const lines = text.split(/\r\n|\r|\n/);
  if (lines.length > 1 && lines.at(-1) === "") lines.pop();
  return lines;
}

export function isWhitespaceOnlyChange(oldText: string, newText: string): boolean {
  const words = (text: string) =>
    splitLines(text)
      .map((line) => line.trim().replace(/\s+/g, " "))
      .filter((line) => line !== "")
      .join("\n");
  return oldText !== newText && words(oldText) === words(newText);
}

const markBlanks = (blanks: string) => blanks.replaceAll(" ", "·").replaceAll("\t", "→   ");

export const showLeadingWhitespace = (line: string): string => line.replace(/^[ \t]+/, markBlanks);

export function showTrailingWhitespace(line: string): string {
  const { length } = line.trimEnd();
  return line.slice(0, length) + markBlanks(line.slice(length));
}

const lineEndMarks: Readonly<Record<string, string>> = { "\r\n": "␍␊", "\r": "␍", "\n": "␊" };

/** For texts that differ in nothing else. */
export const showLineEnds = (text: string): string[] =>
  splitLines(text.replace(/\r\n|\r|\n/g, (end) => `${lineEndMarks[end]}\n`));

/** A download that a shell runs at once. */
function runsDownload(text: string): boolean {
  const parts = text.split("|");
  return parts.some((part, index) => {
    if (index === 0 || !/^\s*(?:sudo\s+)?(?:sh|bash|zsh)\b/i.test(part)) return false;
    const source = parts[index - 1] ?? "";
    return /\b(?:curl|wget)\b/i.test(source.slice(source.lastIndexOf("\n") + 1));
  });
}

const riskyCommands = [
  // More rights than the user's, or whole disks.
  /\bsudo\b|\bmkfs(?:\.[a-z\d]+)?\b|\bdd\b|\bdiskutil\s+erase|\bchmod\s+-R\s+777\b/,
  // Files or uncommitted work that don't come back. Many programs hand a shell its line in quotes.
  /(?:^|[;&|()\s'"`/\\])rm\s|(?:^|\s)-delete(?:[\s'"]|$)|\bgit\s+reset\s+--hard|\bgit\s+clean\s+-[A-Za-z]*f|\bshred\b/,
];

/** A hint for the eye; it blocks nothing. */
export function isRiskyCommand(command: string, argv: unknown): boolean {
  const given = Array.isArray(argv) ? argv.map(String).join(" ") : "";
  const text = `${command}\n${given}`;
  return runsDownload(text) || riskyCommands.some((risk) => risk.test(text));
}
