// The text of a file that somebody made, wherever. Its mark at the start tells the encoding.
// Without one it is UTF-8, or what older programs write in their own country.

/** The start of a file may end within a letter. */
export function decodeTextBytes(bytes: Uint8Array, isStart = false): string {
  const [first, second] = bytes;
  const as = { stream: isStart };
  if (first === 0xff && second === 0xfe) return new TextDecoder("utf-16le").decode(bytes, as);
  if (first === 0xfe && second === 0xff) return new TextDecoder("utf-16be").decode(bytes, as);
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes, as);
  } catch {
    return new TextDecoder(hasLettersOfOneByte(bytes) ? "windows-1252" : "gb18030").decode(
      bytes,
      as,
    );
  }
}

const MOST_JUDGED = 1_000_000;

/**
 * Chinese letters take two bytes each, and stand together. Those with accents take one, and stand
 * among plain ones: at most two follow each other, as in "ação".
 */
function hasLettersOfOneByte(bytes: Uint8Array): boolean {
  const end = Math.min(bytes.length, MOST_JUDGED);
  let single = 0;
  let paired = 0;
  let run = 0;
  for (let at = 0; at <= end; at += 1) {
    const byte = at < end ? (bytes[at] ?? 0) : 0;
    if (byte >= 0x80) {
      run += 1;
      continue;
    }
    if (run % 2 === 1 || (run === 2 && isPlainLetter(bytes[at - run - 1]))) single += 1;
    else if (run > 0) paired += 1;
    run = 0;
  }
  // Rare Chinese letters end in a plain byte.
  return single * 2 > paired;
}

const isPlainLetter = (byte = 0) => /[a-z]/i.test(String.fromCharCode(byte));
