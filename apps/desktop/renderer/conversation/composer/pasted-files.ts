// What a paste brings besides words. Screenshots get a name of their own, and a
// very long text becomes a file.

import { fileExtension } from "../../design/files/names.ts";

/**
 * Counted in bytes of UTF-8, not in characters.
 */
const LONG_TEXT_BYTES = 4096;

function screenshotFileName(taken: ReadonlySet<string>, now: Date, ending: string): string {
  // Keeps each part at two digits, so names sort by time. Months count from 0, hence the added 1:
  // March is 2 and becomes "03".
  const two = (number: number) => String(number).padStart(2, "0");
  const day = `${String(now.getFullYear()).padStart(4, "0")}${two(now.getMonth() + 1)}${two(now.getDate())}`;
  const stamp = `${day}-${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}`;
  return firstFree(
    taken,
    (number) => `screenshot-${stamp}${number > 1 ? `-${number}` : ""}.${ending}`,
  );
}

/**
 * Counts up from 1 and ends because the set is finite, provided that nameOf gives another name for
 * each number.
 */
function firstFree(taken: ReadonlySet<string>, nameOf: (number: number) => string): string {
  for (let number = 1; ; number += 1) {
    const name = nameOf(number);
    if (!taken.has(name)) return name;
  }
}

function pastedExtension(name: string, type: string): string {
  const own = fileExtension(name);
  if (own) return own;
  // "image/webp;x=1" gives "webp". "image/svg+xml" gives "svg+xml", which fails the test below and
  // ends up as "png", as does an empty type.
  const subtype = (type.split("/")[1] ?? "").split(";")[0]?.trim().toLowerCase() ?? "";
  if (subtype === "jpeg") return "jpg";
  return /^[a-z\d]+$/.test(subtype) ? subtype : "png";
}

/**
 * True for an empty name, for "blob", and for names like "image.png" if the type is an image too.
 */
function isNameless({ name, type }: File): boolean {
  return (
    /^\s*(?:blob\s*)?$/.test(name) ||
    (type.startsWith("image/") && /^\s*image\.[a-z\d]+\s*$/i.test(name))
  );
}

/**
 * Office programs add a picture of the cells or words that were copied, and folders the name or
 * path of a file.
 */
function showsWords(files: readonly File[], data: DataTransfer): boolean {
  const text = data.getData("text/plain").trim();
  // A picture copied along with its own address is still meant as a picture, so such text doesn't
  // count as words.
  const isAddress = /^(?:https?|file|data|blob):\S+$/i.test(text);
  const arePictures = files.every((file) => file.type.startsWith("image/") && isNameless(file));
  const isFileName = files.some(({ name }) => name !== "" && text.endsWith(name));
  return arePictures && text !== "" && !isAddress && !isFileName;
}

export function filesFromClipboard(
  data: DataTransfer | null,
  takenNames: Iterable<string>,
  now = new Date(),
): File[] {
  if (!data) return [];
  const items = [...data.items].flatMap((item) =>
    item.kind === "file" ? (item.getAsFile() ?? []) : [],
  );
  // The plain file list serves only where the items yielded no file.
  const files = items.length > 0 ? items : [...data.files];
  if (showsWords(files, data)) return [];
  // A copy that grows with each file below. Two nameless pictures in one paste share the same
  // second, and the later one gets "-2".
  const taken = new Set(takenNames);
  return files.map((file) => {
    const name = file.name.trim();
    if (!isNameless(file)) {
      taken.add(file.name);
      return file;
    }
    const given = screenshotFileName(taken, now, pastedExtension(name, file.type));
    taken.add(given);
    // The name of a File can't be changed, so its contents are wrapped in a new one.
    return new File([file], given, {
      type: file.type || "image/png",
      lastModified: file.lastModified || now.getTime(),
    });
  });
}

export function isLongPastedText(text: string): boolean {
  // UTF-8 never takes fewer bytes than the string has units, so a long string needs no encoding.
  // 2048 times "é" is short by length, yet makes 4096 bytes.
  return text.length >= LONG_TEXT_BYTES || new TextEncoder().encode(text).length >= LONG_TEXT_BYTES;
}

export function nextPastedTextName(taken: ReadonlySet<string>): string {
  return firstFree(taken, (number) => `pasted-text${number > 1 ? `-${number}` : ""}.txt`);
}

export function isPastedTextName(name: string): boolean {
  // Accepts what nextPastedTextName gives: no number, or one from 2 up. "pasted-text-1.txt" and
  // "pasted-text-02.txt" don't match.
  return /^pasted-text(?:-(?:[2-9]|[1-9]\d+))?\.txt$/i.test(name);
}
