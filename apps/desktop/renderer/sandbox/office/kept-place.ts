// Where the reader of a document was when it was last shown. The shell keeps that for whoever opens
// the document again, since a view may end long before its reader is done with it.

import { PUT_AWAY, READING_PLACE } from "@orvane/protocol/bridge";
import { part } from "../part.ts";

interface PlacedViewer<Place> {
  readonly readingPlace: Place | undefined;
  goToPlace(place: Place): Promise<void>;
}

const REST_MS = 300;
/** A reader of cells moves by picking others, too. */
const moves = ["scroll", "keyup", "pointerup"] as const;

async function keptPlace<Place>(): Promise<Place | undefined> {
  const answer = await fetch(READING_PLACE);
  return answer.status === 200 ? answer.json() : undefined;
}

/** Takes the reader to where they were, and tells the shell from then on where they are. */
export async function keepPlace<Place>(viewer: PlacedViewer<Place>): Promise<void> {
  const here = JSON.stringify(viewer.readingPlace);
  const place = await keptPlace<Place>().catch(() => undefined);
  // Whoever was quicker stays.
  if (place && JSON.stringify(viewer.readingPlace) === here) await viewer.goToPlace(place);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tell = () => {
    clearTimeout(timer);
    timer = undefined;
    const { readingPlace } = viewer;
    const query = new URLSearchParams({ is: JSON.stringify(readingPlace) });
    if (readingPlace) fetch(`${READING_PLACE}?${query}`).catch(() => {});
  };
  const onMove = () => {
    timer ??= setTimeout(tell, REST_MS);
  };
  for (const move of moves)
    part("host").addEventListener(move, onMove, { capture: true, passive: true });
  addEventListener("message", ({ data }) => data === PUT_AWAY && timer !== undefined && tell());
}
