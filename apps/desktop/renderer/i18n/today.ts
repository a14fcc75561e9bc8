// Which day it is, for labels that depend on it: a window may stay open for days.

import { useSyncExternalStore } from "react";

// Each minute, not at midnight: a computer that slept, or a clock that was set, tells nobody.
const LOOK_EVERY_MS = 60_000;

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;
let day = new Date().toDateString();

function look(): void {
  const now = new Date().toDateString();
  if (now === day) return;
  day = now;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  timer ??= setInterval(look, LOOK_EVERY_MS);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };
}

function today(): string {
  // Nobody looked while nobody listened.
  if (listeners.size === 0) day = new Date().toDateString();
  return day;
}

/** Draws the component again when another day begins. */
export function useToday(): string {
  return useSyncExternalStore(subscribe, today);
}
