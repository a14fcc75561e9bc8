import { basename } from "node:path";

/** Systems count bytes, and most take 255. */
const MOST_BYTES = 200;

/** Of what nobody sees, only this shapes the letters and pictures around it. */
const unseen =
  /(?!\u200c|\u200d|\p{Variation_Selector}|[\u{e0020}-\u{e007f}])\p{Default_Ignorable_Code_Point}/gu;
const reserved =
  /^(?:con|prn|aux|nul|com[\d\u00b9\u00b2\u00b3]|lpt[\d\u00b9\u00b2\u00b3]) *(?:\.|$)/i;

/**
 * The last part of a name, without what a system or shell reads as something else, or hides.
 * Others have chosen it, and it is to be seen wherever the file will lie.
 */
export function safeFileName(name: string): string {
  const whole = basename(name.replaceAll("\\", "/"))
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
    .replace(/[\u0000-\u001f\u007f<>:"|?*\u202a-\u202e\u2066-\u2069]/g, "_")
    .replace(unseen, "")
    // Many of them push an ending out of sight.
    .replace(/[\s\u2800]+/g, " ")
    .replace(/(?<![. ])[. ]+$/, "")
    // Desktops show such a file under a name and picture that it chooses itself.
    .replace(/\.desktop$/i, "$&_");
  const last = Buffer.from(whole)
    .subarray(-MOST_BYTES)
    .toString()
    .replace(/^\ufffd+/, "")
    .trimStart();
  return last === "" || last.startsWith(".") || reserved.test(last) ? `_${last}` : last;
}
