/** A text without an end goes on to that of the whole. */
const textOrLongNumber = /"[^"\\]*(?:\\.?[^"\\]*)*(?:"|$)|(?<![\d.eE])-?\d{16,}(?![\d.eE])/gs;

/** Long ids would become those of something else. As texts they keep their digits. */
export function withExactNumbers(json: string): string {
  if (!/\d{16}/.test(json)) return json;
  return json.replace(textOrLongNumber, (part) =>
    part.startsWith('"') || String(Number(part)) === part ? part : `"${part}"`,
  );
}
