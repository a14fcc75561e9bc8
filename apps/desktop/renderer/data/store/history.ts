// Where the user has been in this workspace, for back and forward.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { MainView } from "./main-view.ts";

export type Place = ConvStreamId | Exclude<MainView, { kind: "conversation" }>;

export interface History {
  readonly places: readonly Place[];
  /** −1 while there are none. */
  readonly cursor: number;
}

export const emptyHistory: History = { places: [], cursor: -1 };

const PLACES_KEPT = 100;

function isSamePlace(left: Place | undefined, right: Place): boolean {
  if (typeof left !== "object" || typeof right !== "object") return left === right;
  const fields = (place: object) => JSON.stringify(Object.entries(place).sort());
  return fields(left) === fields(right);
}

export function visit(history: History, place: Place): History {
  if (isSamePlace(history.places[history.cursor], place)) return history;
  const places = [...history.places.slice(0, history.cursor + 1), place].slice(-PLACES_KEPT);
  return { places, cursor: places.length - 1 };
}

export function forget(history: History, convStreamId: ConvStreamId): History {
  const places: Place[] = [];
  let cursor = -1;
  for (const [index, place] of history.places.entries()) {
    const last = places.at(-1);
    if (place !== convStreamId && !(last !== undefined && isSamePlace(last, place)))
      places.push(place);
    if (index <= history.cursor) cursor = places.length - 1;
  }
  return { places, cursor };
}
