// Where people were in their documents when they last saw them, for as long as the application
// runs. A view is closed to make room for others, or crashes, and takes its own memory along.

import type { ArtifactViewContent } from "@orvane/protocol/bridge";
import type { HostRequest, HostResponse } from "../../platform/host.ts";

const MOST_KEPT = 500;
/** Viewers of ours tell far less, but documents of strangers are open in them. */
const LONGEST = 1000;

export class ReadingPlaces {
  /** By the documents' addresses. The latest come last. */
  readonly #places = new Map<string, string>();

  /** A query tells the place; who has none asks for it. */
  answer({ url }: HostRequest, content: ArtifactViewContent): HostResponse {
    const address = "mediaUrl" in content ? content.mediaUrl : undefined;
    const told = new URL(url).searchParams.get("is");
    if (address !== undefined && told !== null && told.length <= LONGEST) {
      this.#places.delete(address);
      this.#places.set(address, told);
      const [oldest] = this.#places.keys();
      if (this.#places.size > MOST_KEPT && oldest !== undefined) this.#places.delete(oldest);
    }
    const place = told === null ? this.#places.get(address ?? "") : undefined;
    if (place === undefined) return { status: 204, headers: [], body: null };
    const headers = [["Content-Type", "application/json"]] as const;
    return { status: 200, headers, body: new TextEncoder().encode(place) };
  }
}
