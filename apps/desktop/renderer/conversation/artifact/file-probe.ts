// Finds out what is wrong with a file before it is shown, or after it could not be.

import type { PreviewFetchFailure } from "../files/preview-telemetry.ts";

interface Probe {
  readonly mostBytes?: number;
  /** Programs give web pages and RTF texts the endings of office files, too. */
  readonly isOffice?: boolean;
  readonly signal?: AbortSignal;
}

/** How texts begin: with a tag, a brace, a byte order mark or a blank. Office files never do. */
const TEXT_STARTS = [0x3c, 0x7b, 0xef, 0xff, 0x0a, 0x0d, 0x20];

/** Asks for one byte, whose answer tells the size of the whole. */
export async function probeFile(
  url: string,
  { mostBytes = Number.POSITIVE_INFINITY, isOffice = false, signal }: Probe = {},
): Promise<PreviewFetchFailure | undefined> {
  const headers = { Range: "bytes=0-0" };
  const response = await fetch(url, { headers, ...(signal && { signal }) }).catch(() => null);
  if (!response) return { status: 0 };
  const reader = response.body?.getReader();
  const first = isOffice && response.ok ? await reader?.read().catch(() => undefined) : undefined;
  void reader?.cancel().catch(() => undefined);
  if (response.status === 413) return { tooLarge: true };
  if (!response.ok) return { status: response.status };
  const total = /\/(\d+)$/.exec(response.headers.get("Content-Range") ?? "")?.[1];
  const size = Number(total ?? response.headers.get("Content-Length") ?? 0);
  if (size > mostBytes) return { tooLarge: true };
  return TEXT_STARTS.includes(first?.value?.[0] ?? 0) ? { status: response.status } : undefined;
}

/** The shell's answers while the computer that has the file can't be reached. */
const AWAY = [0, 502, 503, 504];

export function reasonOf({ tooLarge, status = 200 }: PreviewFetchFailure) {
  if (tooLarge || status === 413) return "too_large";
  if (AWAY.includes(status)) return "offline";
  if (status === 404) return "missing";
  // An empty file has no first byte.
  if (status === 416) return "empty";
  // Nobody has seen yet what kind of file it is.
  return status >= 400 ? "failed" : "unsupported";
}
