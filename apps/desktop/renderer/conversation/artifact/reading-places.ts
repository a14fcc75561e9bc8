// Where people were in the files that they have read since the window opened, by what shows each
// of them.

import { putLast } from "@orvane/protocol/put-last";

const MOST_KEPT = 300;

const places = new Map<string, unknown>();

export function keptPlace<Place>(key: string): Place | undefined {
  return places.get(key) as Place | undefined;
}

export function keepPlace(key: string, place: unknown): void {
  putLast(places, key, place, MOST_KEPT);
}
