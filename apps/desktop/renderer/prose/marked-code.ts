// Code between marks that are longer than any run of backticks in it.

function marksAround(code: string, shortest: string): string {
  let marks = shortest;
  for (const [run] of code.matchAll(/`+/g)) if (run.length >= marks.length) marks = `${run}\``;
  return marks;
}

export function fencedCode(code: string, language?: string | null): string {
  const fence = marksAround(code, "```");
  return `${fence}${language ?? ""}\n${code}\n${fence}`;
}

/** As it stands among words. */
export function codeInWords(code: string): string {
  if (code.trim() === "") return code;
  const marks = marksAround(code, "`");
  const gap = /^`|`$/.test(code) ? " " : "";
  return marks + gap + code + gap + marks;
}
