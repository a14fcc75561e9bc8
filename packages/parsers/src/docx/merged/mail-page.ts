// A web page that was saved with its pictures in one file, which is written like a mail.

interface WebPage {
  readonly bytes: Uint8Array;
  readonly charset: string | undefined;
}

export function findWebPage(file: Uint8Array): WebPage | undefined {
  const mail = lettersOf(file);
  for (const part of partsOf(mail)) {
    const start = /\r?\n\r?\n/.exec(part.trimStart());
    if (!start) continue;
    const head = part.trimStart().slice(0, start.index);
    if (!/^content-type:\s*text\/html/im.test(head)) continue;
    const content = part.trimStart().slice(start.index + start[0].length);
    const [, encoding = ""] = /^content-transfer-encoding:\s*([\w-]+)/im.exec(head) ?? [];
    const [, charset] = /charset="?([\w-]+)/i.exec(head) ?? [];
    return { bytes: bytesOf(decodeContent(content, encoding.toLowerCase())), charset };
  }
  return undefined;
}

/** Parts can have parts of their own, between other boundaries. */
const MOST_BOUNDARIES = 4;

function partsOf(mail: string): readonly string[] {
  const found = [...mail.matchAll(/boundary="?([^"\r\n;]+)/gi)].slice(0, MOST_BOUNDARIES);
  return found.length > 0 ? found.flatMap(([, boundary]) => mail.split(`--${boundary}`)) : [mail];
}

function decodeContent(content: string, encoding: string): string {
  if (encoding === "base64") return atob(content.replace(/[^a-z\d+/=]/gi, ""));
  if (encoding !== "quoted-printable") return content;
  return content
    .replace(/=\r?\n/g, "")
    .replace(/=([\da-f]{2})/gi, (_, code: string) =>
      String.fromCharCode(Number.parseInt(code, 16)),
    );
}

const AT_ONCE = 8192;

/** One for each byte. */
function lettersOf(bytes: Uint8Array): string {
  let letters = "";
  for (let at = 0; at < bytes.length; at += AT_ONCE)
    letters += String.fromCharCode(...bytes.subarray(at, at + AT_ONCE));
  return letters;
}

function bytesOf(letters: string): Uint8Array {
  return Uint8Array.from(letters, (letter) => letter.charCodeAt(0));
}
