// The one scan under everything that reads a format code. Quoted text, escapes,
// fills and brackets are units; every other character stands for itself.

export interface FormatUnit {
  readonly kind: "quoted" | "escape" | "space" | "fill" | "bracket" | "char";
  /** What stands inside the quotes or brackets, or the character itself. */
  readonly text: string;
  readonly end: number;
  /** False for a bracket without its "]": it runs to the end. */
  readonly closed: boolean;
}

const marks: Readonly<Record<string, FormatUnit["kind"]>> = {
  "\\": "escape",
  _: "space",
  "*": "fill",
};

export function unitAt(code: string, start: number): FormatUnit {
  const first = code.charAt(start);
  if (first === '"' || first === "[") {
    const close = code.indexOf(first === '"' ? '"' : "]", start + 1);
    const closed = close >= 0;
    const textEnd = closed ? close : code.length;
    const kind = first === '"' ? "quoted" : "bracket";
    return {
      kind,
      text: code.slice(start + 1, textEnd),
      end: closed ? close + 1 : textEnd,
      closed,
    };
  }
  const marked = marks[first];
  if (marked !== undefined && start + 1 < code.length) {
    const text = String.fromCodePoint(code.codePointAt(start + 1) ?? 0);
    return { kind: marked, text, end: start + 1 + text.length, closed: true };
  }
  return { kind: "char", text: first, end: start + 1, closed: true };
}

/** What `[$€-407]` prints; other brackets print nothing. */
export function currencyText(bracket: string): string {
  return bracket.startsWith("$") ? (bracket.slice(1).split("-", 1)[0] ?? "") : "";
}
