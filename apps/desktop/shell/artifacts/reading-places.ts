// Where people were in their documents and pages when they last saw them, for as long as the
// application runs. A view is closed to make room for others, or crashes, and takes its own memory
// along.

import { createHash } from "node:crypto";
import type { ArtifactViewContent } from "@orvane/protocol/bridge";
import { putLast } from "@orvane/protocol/put-last";
import type { HostRequest, HostResponse } from "../../platform/host.ts";

const MOST_KEPT = 500;
/** Viewers of ours tell far less, but documents of strangers are open in them. */
const LONGEST = 1000;

export class ReadingPlaces {
  /** By what was read. */
  readonly #places = new Map<string, string>();

  /** A viewer of ours tells the place by a query, and asks for it without one. */
  answer({ url }: HostRequest, content: ArtifactViewContent): HostResponse {
    const told = new URL(url).searchParams.get("is");
    if (told !== null && told.length <= LONGEST) this.keep(content, told);
    const place = told === null ? this.find(content) : undefined;
    if (place === undefined) return { status: 204, headers: [], body: null };
    const headers = [["Content-Type", "application/json"]] as const;
    return { status: 200, headers, body: new TextEncoder().encode(place) };
  }

  find(content: ArtifactViewContent): string | undefined {
    return this.#places.get(keyOf(content) ?? "");
  }

  keep(content: ArtifactViewContent, place: string): void {
    const key = keyOf(content);
    if (key !== undefined) putLast(this.#places, key, place, MOST_KEPT);
  }
}

/** Pages that agents made come without an address. Nothing tells other files without one apart. */
function keyOf(content: ArtifactViewContent): string | undefined {
  if (content.kind === "empty") return undefined;
  if (content.kind === "html") return createHash("sha256").update(content.html).digest("hex");
  return content.mediaUrl;
}
