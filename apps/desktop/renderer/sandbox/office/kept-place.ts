// Where the reader of a document was when it was last shown. The shell keeps that for whoever opens
// the document again, since a view may end long before its reader is done with it.

import type { ReadingPlace } from "@orvane/core/viewer/unit-list-viewer";
import { PUT_AWAY, READING_PLACE } from "@orvane/protocol/bridge";
import { part } from "../part.ts";
import type { UnitViewer } from "./viewers.ts";

const REST_MS = 300;

async function keptPlace(): Promise<ReadingPlace | undefined> {
  const answer = await fetch(READING_PLACE);
  return answer.status === 200 ? answer.json() : undefined;
}

/** Takes the reader to where they were, and tells the shell from then on where they are. */
export async function keepPlace(viewer: UnitViewer): Promise<void> {
  const place = await keptPlace().catch(() => undefined);
  if (place) await viewer.goToPlace(place);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tell = () => {
    clearTimeout(timer);
    timer = undefined;
    const { readingPlace } = viewer;
    const query = new URLSearchParams({ is: JSON.stringify(readingPlace) });
    if (readingPlace) fetch(`${READING_PLACE}?${query}`).catch(() => {});
  };
  const onScroll = () => {
    timer ??= setTimeout(tell, REST_MS);
  };
  part("host").addEventListener("scroll", onScroll, { capture: true, passive: true });
  addEventListener("message", ({ data }) => data === PUT_AWAY && timer !== undefined && tell());
}
