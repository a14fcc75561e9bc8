// Files between this computer and a service, under the account's token.

import { createWriteStream, existsSync } from "node:fs";
import { dirname } from "node:path";
import { PassThrough, Readable, pipeline as relay } from "node:stream";
import { pipeline } from "node:stream/promises";
import { fail, notFound } from "../failure.ts";
import { CHUNK_BYTES, fileKeyIn } from "../files/file-store.ts";
import type { ForeignMedia } from "../files/media.ts";
import { openPicked } from "../files/picked-file.ts";
import { pause } from "../pause.ts";
import { FIRST_BYTE_MS, FileLine, LONGEST_SILENCE_MS, NEXT_BYTE_MS } from "./file-line.ts";
import { failOutOfReach } from "./out-of-reach.ts";

export interface TransferAccess {
  readonly origin: string;
  readonly token: string;
}

const headersFor = ({ token }: TransferAccess) => ({ Authorization: `Bearer ${token}` });

export async function fetchMedia(
  access: TransferAccess,
  mediaPath: string,
  range: string | null,
): Promise<ForeignMedia> {
  const line = new FileLine();
  const ask = async (wanted: string | null): Promise<Response> => {
    const request = new AbortController();
    line.listen(FIRST_BYTE_MS, (reason) => request.abort(reason));
    try {
      const answer = await fetch(access.origin + mediaPath, {
        headers: { ...headersFor(access), ...(wanted !== null && { Range: wanted }) },
        redirect: "error",
        signal: request.signal,
      });
      if (answer.status !== TOO_MANY) return answer;
    } catch (error) {
      if (!line.mayComeBack) throw error;
    }
    // A whole group may look at new photos at once. They come one after the other then.
    await pause(PAUSE_MS);
    return ask(wanted);
  };
  const answer = await ask(range);
  const { headers, status } = answer;
  const [contentRange, acceptRanges] = [headers.get("content-range"), headers.get("accept-ranges")];
  const length = headers.get("content-length");
  const chunks = new PassThrough({ highWaterMark: CHUNK_BYTES });
  // Whoever reads hears of what fails, and may stop at any time.
  relay(wholeOf(answer, ask, line), chunks, () => undefined);
  chunks.once("close", () => line.leave());
  return {
    status,
    contentType: headers.get("content-type") ?? "application/octet-stream",
    ...(contentRange && { contentRange }),
    ...(acceptRanges && { acceptRanges }),
    ...(length !== null && { contentLength: Number(length) }),
    chunks,
  };
}

/**
 * A line may break half-way, and a service hangs up on whoever reads slowly, such as a film
 * that rests. What is missing is asked for again, as long as each time brings something, or the
 * line was only silent.
 */
async function* wholeOf(
  first: Response,
  ask: (range: string) => Promise<Response>,
  line: FileLine,
): AsyncGenerator<Uint8Array> {
  const [, from] = /^bytes (\d+)-/.exec(first.headers.get("content-range") ?? "") ?? [];
  let at = Number(from ?? 0);
  const end = at + Number(first.headers.get("content-length") ?? Number.NaN);
  const canGoOn = first.headers.get("accept-ranges") === "bytes";
  const patienceMs = canGoOn ? NEXT_BYTE_MS : LONGEST_SILENCE_MS;
  for (let answer = first; answer.body; ) {
    const begin = at;
    const body = Readable.fromWeb(answer.body as Parameters<typeof Readable.fromWeb>[0]);
    const listen = () => line.listen(patienceMs, (reason) => body.destroy(reason));
    try {
      listen();
      for await (const chunk of body) {
        line.hear();
        at += chunk.length;
        yield chunk;
        listen();
      }
      return;
    } catch (error) {
      if (at === end) return;
      if (!canGoOn || !(at > begin || line.mayComeBack)) throw error;
      if (at === begin) await pause(PAUSE_MS);
      answer = await ask(`bytes=${at}-${end - 1}`);
      if (answer.status !== 206) throw error;
    }
  }
}

/** There is more of it than whoever fetches it has room for. */
export class TooMuch extends Error {}

/** Whoever wants it no more takes its folder away. */
async function* wanted(
  chunks: AsyncIterable<Uint8Array>,
  most: number,
  folder: string,
): AsyncGenerator<Uint8Array> {
  let size = 0;
  for await (const chunk of chunks) {
    if (!existsSync(folder))
      fail("validation", "DOWNLOAD_CANCELLED", "Nobody wants the file any more", true);
    size += chunk.length;
    if (size > most) throw new TooMuch(`The file has more than ${most} bytes`);
    yield chunk;
  }
}

export async function download(
  access: TransferAccess,
  url: string,
  path: string,
  most = Number.POSITIVE_INFINITY,
): Promise<void> {
  const key = fileKeyIn(url) ?? notFound("The attachment");
  const media = await fetchMedia(access, `/_media/files/${key}`, null);
  const { status, contentLength = 0, chunks } = media;
  if (status !== 200) {
    chunks.destroy();
    if (status === 401) failOutOfReach("signed_out");
    // A proxy answers while the service behind it is away.
    if (status >= 502) failOutOfReach("connecting");
    notFound("The attachment");
  }
  if (contentLength > most) {
    chunks.destroy();
    throw new TooMuch(`The file has ${contentLength} bytes`);
  }
  await pipeline(wanted(chunks, most, dirname(path)), createWriteStream(path));
}

const TRIES = 20;
const PAUSE_MS = 2000;
/** A line that takes nothing for so long is dead, though nobody said so. */
const SILENCE_MS = 60_000;
const TOO_MANY = 429;
/** Too slow, signed out, or too many at once: the same file may be taken later. */
const PASSING: readonly number[] = [401, 408, TOO_MANY];

/**
 * Tried again for a while: connections break, and the service waits for the file. False when it
 * doesn't have it.
 */
export async function upload(
  access: TransferAccess,
  handle: string,
  open: () => FileContent,
  isWanted: () => boolean,
): Promise<boolean> {
  for (let left = TRIES; left > 0 && isWanted(); left -= 1) {
    const status = await put(access, handle, open);
    if (status >= 200 && status < 300) return true;
    if (status === UNREADABLE) return false;
    if (status >= 400 && status < 500 && !PASSING.includes(status)) {
      console.warn("[Core] a service doesn't take a file:", status);
      return false;
    }
    await pause(PAUSE_MS);
  }
  return false;
}

export type FileContent = AsyncIterable<Uint8Array>;

export async function* streamFile(path: string): FileContent {
  yield* (await openPicked(path)).createReadStream({ highWaterMark: CHUNK_BYTES });
}

export async function* piecesOf(bytes: Uint8Array): FileContent {
  for (let at = 0; at < bytes.length; at += CHUNK_BYTES) yield bytes.subarray(at, at + CHUNK_BYTES);
}

/** In place of a status, where no answer came. */
const BROKEN = 0;
const UNREADABLE = 1;

async function put(
  access: TransferAccess,
  handle: string,
  open: () => FileContent,
): Promise<number> {
  const stop = new AbortController();
  const silence = setTimeout(() => stop.abort(), SILENCE_MS).unref();
  let withoutAnswer = BROKEN;
  async function* watched() {
    try {
      for await (const piece of open()) {
        silence.refresh();
        yield piece;
      }
    } catch (error) {
      withoutAnswer = UNREADABLE;
      throw error;
    }
    silence.refresh();
  }
  const body = Readable.from(watched());
  try {
    const answer = await fetch(`${access.origin}/api/uploads/${handle}`, {
      method: "PUT",
      headers: headersFor(access),
      body: Readable.toWeb(body),
      redirect: "error",
      duplex: "half",
      signal: stop.signal,
    } as unknown as RequestInit);
    return answer.status;
  } catch {
    return withoutAnswer;
  } finally {
    clearTimeout(silence);
    // Without a connection, nobody reads it to its end, and the file would stay open.
    body.destroy();
  }
}
