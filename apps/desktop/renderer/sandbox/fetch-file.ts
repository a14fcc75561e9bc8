// A file from the page's own host, fetched piece by piece. The shell hands over every
// answer as a whole, and all pages wait while it does.

const pieceBytes = 2 * 1024 * 1024;

export async function fetchFile(path: string): Promise<ArrayBuffer> {
  const pieces: ArrayBuffer[] = [];
  let length = 0;
  for (;;) {
    const range = `bytes=${length}-${length + pieceBytes - 1}`;
    const response = await fetch(path, { headers: { Range: range } });
    if (!response.ok) throw new Error(String(response.status));
    const piece = await response.arrayBuffer();
    pieces.push(piece);
    length += piece.byteLength;
    const total = /\/(\d+)$/.exec(response.headers.get("Content-Range") ?? "")?.[1];
    // Whoever does not know ranges sends everything at once.
    if (length >= Number(total ?? 0)) break;
  }
  return pieces.length === 1 ? pieces[0]! : new Blob(pieces).arrayBuffer();
}
