// Fetches the files of fonts, a few at a time for all documents together.

import { fontSourceLimitError } from "../../errors/coded-errors.ts";
import { getOrMake } from "../../get-or-make.ts";
import { fetchWithin } from "./fetch-within.ts";
import { MOST_FACE_BYTES } from "./font-urls.ts";

const USUAL_DOWNLOADS = 6;

interface Line {
  running: number;
  readonly waiting: (() => void)[];
}

/** Sources differ in how many downloads may run at once. Each number has a line of its own. */
const lines = new Map<number, Line>();

export async function fetchFace(
  url: string,
  credentials: RequestCredentials,
  signal: AbortSignal,
  atOnce = USUAL_DOWNLOADS,
): Promise<ArrayBuffer> {
  const line = getOrMake(lines, atOnce, () => ({ running: 0, waiting: [] }));
  if (line.running < atOnce) line.running += 1;
  else await new Promise<void>((resolve) => line.waiting.push(resolve));
  try {
    const { bytes } = await fetchWithin(url, credentials, signal, (observed) =>
      observed > MOST_FACE_BYTES
        ? fontSourceLimitError("face", MOST_FACE_BYTES, observed)
        : undefined,
    );
    return bytes.buffer;
  } finally {
    const next = line.waiting.shift();
    if (next) next();
    else line.running -= 1;
  }
}
