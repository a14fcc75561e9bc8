/*
 * Answers the request for an artifact view's document by fetching it from the core and passing its
 * body on. The address is checked before the core is asked, and the size before any of the body is
 * handed over. Each refusal is an empty answer with a status of its own.
 */
import type { HostRequest, HostResponse } from "../../platform/host.ts";
import type { CoreHost, MediaFetchResult } from "../core/core-host.ts";
import { type HeaderList, rangeHeaders, SECURITY_HEADERS } from "./responses.ts";
import { normalizeMediaPath } from "./trusted-urls.ts";

export interface ArtifactDocument {
  readonly mediaUrl: string;
  /** Sent in place of what the core says. */
  readonly contentType: string;
  /** The whole document may have so many bytes. */
  readonly limit: number;
  readonly headers: HeaderList;
}

/** The document that an artifact view shows, streamed from the core. */
export async function artifactMediaResponse(
  fetchMedia: CoreHost["fetchMedia"],
  request: HostRequest,
  { mediaUrl, contentType, limit, headers }: ArtifactDocument,
): Promise<HostResponse> {
  const empty = (status: number) => ({ status, headers: SECURITY_HEADERS, body: null });
  const mediaPath = normalizeMediaPath(mediaUrl);
  if (mediaPath === null) return empty(403);
  const range = request.headers.get("range");
  const media = await fetchMedia({ mediaPath, range, origin: "app://orvane" });
  if (!media) return empty(404);
  if ((wholeSize(media) ?? 0) > limit) {
    // Nobody will read this stream any more, so its source is told to stop.
    if (media.body instanceof ReadableStream) await media.body.cancel();
    return empty(413);
  }
  return {
    status: media.status,
    headers: [
      ["Content-Type", contentType],
      ...headers,
      ...SECURITY_HEADERS,
      ["Cache-Control", "no-store"],
      ...rangeHeaders(media),
    ],
    body: media.body,
  };
}

/**
 * For a part, contentLength may be the part's alone, so the total behind the slash comes first:
 * "bytes 0-99/5000" gives 5000, not 100.
 */
function wholeSize({ contentRange, contentLength }: MediaFetchResult): number | undefined {
  const whole = /\/(\d+)$/.exec(contentRange ?? "")?.[1];
  return whole === undefined ? contentLength : Number(whole);
}
