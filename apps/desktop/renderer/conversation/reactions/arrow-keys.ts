import type { KeyboardEvent } from "react";

/** Arrow keys go from one button to another among those inside the element. */
export function onArrowKeys(perLine: number) {
  const steps: Readonly<Record<string, number>> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -perLine,
    ArrowDown: perLine,
  };
  return (event: KeyboardEvent<HTMLElement>): void => {
    const step = steps[event.key];
    const buttons = [...event.currentTarget.querySelectorAll("button")];
    const at = buttons.indexOf(document.activeElement as HTMLButtonElement);
    const next = step === undefined || at < 0 ? undefined : buttons[at + step];
    if (!next) return;
    event.preventDefault();
    next.focus();
  };
}
