const LINE = 24;
const CODE_LINES = 16;
const MOST_LINES = 400;

/** About how high a text will stand, before it is drawn. Of a long one the start tells enough. */
export function estimateTextHeight(text: string): number {
  let lines = 0;
  let codeLines: number | undefined;
  for (let at = 0; at <= text.length && lines < MOST_LINES; ) {
    const lineEnd = text.indexOf("\n", at);
    const end = lineEnd < 0 ? text.length : lineEnd;
    const line = text.slice(at, end);
    at = end + 1;
    if (line.trimStart().startsWith("```")) {
      codeLines = codeLines === undefined ? 0 : undefined;
    } else if (codeLines !== undefined) {
      if (codeLines < CODE_LINES) lines += 1;
      codeLines += 1;
    } else {
      lines += line.trim() ? Math.ceil(line.length / 80) : 0.5;
    }
  }
  return Math.min(lines, MOST_LINES) * LINE;
}
