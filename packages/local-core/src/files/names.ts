import { basename } from "node:path";

/** Systems count bytes, and most take 255. */
const MOST_BYTES = 200;

/** The last part of a name, without what a system or shell reads as something else. */
export function safeFileName(name: string): string {
  const whole = basename(name.replaceAll("\\", "/"))
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
    .replace(/[\u0000-\u001f\u007f<>:"|?*\u202a-\u202e\u2066-\u2069]/g, "_")
    .replace(/(?<![. ])[. ]+$/, "");
  const last = Buffer.from(whole)
    .subarray(-MOST_BYTES)
    .toString()
    .replace(/^\ufffd+/, "");
  return last === "" || last === ".." || /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i.test(last)
    ? `_${last}`
    : last;
}
