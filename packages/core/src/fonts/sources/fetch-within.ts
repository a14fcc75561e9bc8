// Fetches a file piece by piece, so that one that is too large ends early.

export interface Fetched {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** The address after redirects. */
  readonly finalUrl: string;
}

/** `refuse` is asked with the size that is stated, then with what has come so far. */
export async function fetchWithin(
  url: string,
  credentials: RequestCredentials,
  signal: AbortSignal,
  refuse: (bytes: number) => Error | undefined,
): Promise<Fetched> {
  const ended = new AbortController();
  const response = await fetch(url, {
    credentials,
    signal: AbortSignal.any([signal, ended.signal]),
  });
  try {
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const check = (size: number) => {
      const refusal = refuse(size);
      if (refusal) throw refusal;
    };
    check(Number(response.headers.get("content-length") ?? 0));
    const pieces: Uint8Array<ArrayBuffer>[] = [];
    let size = 0;
    const reader = response.body?.getReader();
    for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
      size += piece.value.byteLength;
      check(size);
      pieces.push(piece.value);
    }
    const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer());
    return { bytes, finalUrl: response.url || url };
  } catch (error) {
    ended.abort();
    throw error;
  }
}
