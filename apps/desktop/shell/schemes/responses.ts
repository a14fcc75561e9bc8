/*
 * Builds plain text answers and lists of header pairs, as new lists that leave the given ones as
 * they were. What is made from other bytes keeps their headers except those that tell of type and
 * length.
 */
import type { HostResponse } from "../../platform/host.ts";
import type { MediaFetchResult } from "../core/core-host.ts";

export type HeaderList = readonly (readonly [string, string])[];

export const SECURITY_HEADERS: HeaderList = [
  ["Referrer-Policy", "no-referrer"],
  ["X-Content-Type-Options", "nosniff"],
];

export function textResponse(status: number, text: string): HostResponse {
  const headers: HeaderList = [["Content-Type", "text/plain; charset=utf-8"], ...SECURITY_HEADERS];
  return { status, headers, body: new TextEncoder().encode(text) };
}

/** For what was made of the bytes that these headers are about. */
export function headersOfMade(type: string, headers: HeaderList): HeaderList {
  // The old length would be wrong for the new body. Case counts here, so the names must be spelled
  // just so.
  const others = headers.filter(([name]) => !/^Content-(?:Type|Length)$/.test(name));
  return [["Content-Type", type], ...others];
}

/** What the core says about the range that it answered with. */
export function rangeHeaders({
  contentRange,
  acceptRanges,
  contentLength,
}: MediaFetchResult): HeaderList {
  // A length of 0 is still sent, as only an undefined one is left out.
  return [
    ...(contentRange ? [["Content-Range", contentRange] as const] : []),
    ...(acceptRanges ? [["Accept-Ranges", acceptRanges] as const] : []),
    ...(contentLength === undefined ? [] : [["Content-Length", String(contentLength)] as const]),
  ];
}
