// Buttons in a row or a grid, between which arrow keys go.

import type { KeyboardEvent } from "react";

const steps: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowUp: -1,
  ArrowRight: 1,
  ArrowDown: 1,
};

/** Moves the focus among the buttons inside the element, round its ends, and says where to. */
export function moveByArrows(event: KeyboardEvent<HTMLElement>): HTMLElement | undefined {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>("button:enabled")];
  const at = buttons.indexOf(document.activeElement as HTMLElement);
  const step = steps[event.key];
  const wanted =
    event.key === "Home"
      ? 0
      : event.key === "End"
        ? -1
        : step === undefined
          ? undefined
          : at + step;
  if (at < 0 || wanted === undefined) return undefined;
  event.preventDefault();
  const next = buttons.at(wanted % buttons.length);
  next?.focus();
  return next;
}

/** Some choices are one stop for Tab: what the keys go to is chosen. */
export function chooseByArrows(event: KeyboardEvent<HTMLElement>): void {
  moveByArrows(event)?.click();
}

const listSteps: Readonly<Record<string, (at: number, count: number) => number>> = {
  ArrowUp: (at) => Math.max(0, at - 1),
  ArrowDown: (at, count) => Math.min(count - 1, at + 1),
  Home: () => 0,
  End: (_at, count) => count - 1,
};

/**
 * Makes a list of buttons, however long, one stop on the way of Tab: the current one. Arrow
 * keys go on from there. Given as the `ref` of the list.
 */
export function asOneStop(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return undefined;
  const buttons = () =>
    [...list.querySelectorAll<HTMLElement>("button:enabled")].filter((one) =>
      one.checkVisibility(),
    );
  const mark = () => {
    const all = buttons();
    const stop =
      all.find((one) => one === document.activeElement) ??
      all.find((one) => one.ariaCurrent) ??
      all[0];
    for (const one of all) one.tabIndex = one === stop ? 0 : -1;
  };
  const onKeyDown = (event: globalThis.KeyboardEvent) => {
    const all = buttons();
    const at = all.indexOf(document.activeElement as HTMLElement);
    const isPlain = !event.altKey && !event.ctrlKey && !event.metaKey && !event.shiftKey;
    const next = isPlain && at >= 0 ? listSteps[event.key]?.(at, all.length) : undefined;
    if (next === undefined) return;
    event.preventDefault();
    all[next]?.focus();
  };
  const observer = new MutationObserver(mark);
  observer.observe(list, { subtree: true, childList: true, attributeFilter: ["aria-current"] });
  list.addEventListener("keydown", onKeyDown);
  for (const moment of ["focusin", "focusout"]) list.addEventListener(moment, mark);
  mark();
  return () => {
    observer.disconnect();
    list.removeEventListener("keydown", onKeyDown);
    for (const moment of ["focusin", "focusout"]) list.removeEventListener(moment, mark);
  };
}
