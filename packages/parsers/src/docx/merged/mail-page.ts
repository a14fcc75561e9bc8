// A web page that was saved with its pictures in one file, which is written like a mail.

import { readWrittenPicture, type WrittenPicture } from "../../package/written-picture.ts";

interface WebPage {
  readonly bytes: Uint8Array;
  readonly charset: string | undefined;
  readonly pictureAt: (address: string) => WrittenPicture | undefined;
}

/**
 * The offsets count letters of the mail, which are also those of the file's bytes, as there is one
 * letter for each byte.
 */
interface MailPart {
  readonly head: string;
  readonly start: number;
  readonly end: number;
}

export function findWebPage(file: Uint8Array): WebPage | undefined {
  const mail = lettersOf(file);
  // The first HTML part is the page; later ones are passed over.
  let page: (Omit<WebPage, "pictureAt"> & { readonly place: string | undefined }) | undefined;
  const pictures = new Map<string, WrittenPicture>();
  for (const { head, start, end } of partsOf(mail)) {
    const [, kind = "", type = ""] = /^content-type:\s*(\w+)\/([\w-]+)/im.exec(head) ?? [];
    const [, encoding = ""] =
      /^content-transfer-encoding:\s*([\w-]+)/m.exec(head.toLowerCase()) ?? [];
    // Pictures are kept as places in the file, not decoded here. Quoted-printable counts as
    // "bytes" and is decoded separately for the page.
    const content = { start, end, writing: encoding === "base64" ? encoding : "bytes" } as const;
    const [, place] = /^content-location:\s*(\S+)/im.exec(head) ?? [];
    if (kind.toLowerCase() === "image") {
      const picture = { ...content, type: type.toLowerCase() };
      const [, id] = /^content-id:\s*<([^>\r\n]+)>/im.exec(head) ?? [];
      // Stored in the form in which a page refers to it, so the address can be looked up
      // unchanged.
      if (id !== undefined) pictures.set(`cid:${id}`, picture);
      if (place !== undefined) pictures.set(place, picture);
    } else if (!page && type.toLowerCase() === "html") {
      const [, charset] = /charset="?([\w-]+)/i.exec(head) ?? [];
      const bytes =
        encoding === "quoted-printable"
          ? decodeQuoted(mail.slice(start, end))
          : readWrittenPicture(file, content);
      page = { bytes, charset, place };
    }
  }
  if (!page) return undefined;
  const { place, ...content } = page;
  const pictureAt = (address: string) =>
    pictures.get(address) ?? pictures.get(wholeAddress(address, place) ?? "");
  return { ...content, pictureAt };
}

/** Pages name what lies beside them without telling where they lie themselves. */
function wholeAddress(address: string, page: string | undefined): string | undefined {
  // A page at a/b.htm that names b_files/1.png gets a/b_files/1.png. Checked first, because the
  // constructor throws for what it can't parse.
  return URL.canParse(address, page) ? new URL(address, page).href : undefined;
}

/** Parts can have parts of their own, between other boundaries. */
const MOST_BOUNDARIES = 4;

function* partsOf(mail: string): Generator<MailPart> {
  // Each boundary costs a pass through the whole mail, hence the limit.
  const found = [...mail.matchAll(/boundary="?([^"\r\n;]+)/gi)].slice(0, MOST_BOUNDARIES);
  if (found.length === 0) yield* partBetween(mail, 0, mail.length);
  for (const [, boundary] of found) {
    const line = `--${boundary}`;
    for (let at = mail.indexOf(line); at >= 0; ) {
      const start = at + line.length;
      // The next boundary ends this part. Without one, -1 ends the loop and the part runs to the
      // end of the mail.
      at = mail.indexOf(line, start);
      yield* partBetween(mail, start, at < 0 ? mail.length : at);
    }
  }
}

const LONGEST_HEAD = 8192;

function* partBetween(mail: string, start: number, end: number): Generator<MailPart> {
  // The head ends at the first empty line. A part that has none within the limit yields nothing.
  const head = /^\s*(\S[\s\S]*?)\r?\n\r?\n/.exec(
    mail.slice(start, Math.min(end, start + LONGEST_HEAD)),
  );
  if (head) yield { head: head[1]!, start: start + head[0].length, end };
}

function decodeQuoted(content: string): Uint8Array {
  // Soft line breaks go first: if codes were decoded before, "=3D" at the end of a line would
  // become "=" and be taken for one.
  const letters = content
    .replace(/=\r?\n/g, "")
    .replace(/=([\da-f]{2})/gi, (_, code: string) =>
      String.fromCharCode(Number.parseInt(code, 16)),
    );
  return Uint8Array.from(letters, (letter) => letter.charCodeAt(0));
}

/**
 * Spreading a whole file into one call could exceed the number of arguments that an engine allows.
 */
const AT_ONCE = 8192;

/** One for each byte. */
function lettersOf(bytes: Uint8Array): string {
  let letters = "";
  for (let at = 0; at < bytes.length; at += AT_ONCE)
    letters += String.fromCharCode(...bytes.subarray(at, at + AT_ONCE));
  return letters;
}
