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

/** For choices that are one stop for Tab: what the keys go to is chosen. */
export function chooseByArrows(event: KeyboardEvent<HTMLElement>): void {
  moveByArrows(event)?.click();
}
