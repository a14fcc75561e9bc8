// Which day it is, and in which time zone the computer is: a window may stay open for days
// and on journeys. A clock that was set, and a computer that slept, tell nobody.

import { localTimeZone } from "@orvane/protocol/time-zones";
import { useSyncExternalStore } from "react";

const LOOK_EVERY_MS = 5000;

interface Watched {
  readonly subscribe: (listener: () => void) => () => void;
  readonly current: () => string;
}

function watch(read: () => string): Watched {
  const listeners = new Set<() => void>();
  let timer: ReturnType<typeof setInterval> | undefined;
  let known = read();
  const look = () => {
    const now = read();
    if (now === known) return;
    known = now;
    for (const listener of listeners) listener();
  };
  return {
    subscribe(listener) {
      listeners.add(listener);
      if (timer === undefined) {
        timer = setInterval(look, LOOK_EVERY_MS);
        addEventListener("focus", look);
      }
      return () => {
        listeners.delete(listener);
        if (listeners.size > 0) return;
        clearInterval(timer);
        timer = undefined;
        removeEventListener("focus", look);
      };
    },
    current() {
      // Nobody looked while nobody listened.
      if (listeners.size === 0) known = read();
      return known;
    },
  };
}

const today = watch(() => new Date().toDateString());
const place = watch(localTimeZone);

/** Draws the component again when another day begins. */
export const useToday = (): string => useSyncExternalStore(today.subscribe, today.current);

/** Draws the component again when the computer has come to another time zone. */
export const useTimeZone = (): string => useSyncExternalStore(place.subscribe, place.current);

export const timeZoneHere = place.current;
