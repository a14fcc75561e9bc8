// The browser's viewer of PDFs zooms by its own bar alone: by the browser's keys, the whole window
// grows. So its bar is used for whoever presses them.

import type { ZoomStep } from "@orvane/protocol/zoom-keys";

const buttons = { in: "add", out: "remove" } as const;

/** The viewer opens a PDF as wide as its place, and a reset leads back to that. */
export function followPdfZoom(): (step: ZoomStep) => void {
  let opened: string | undefined;
  const remember = () => (opened ??= zoomField()?.value);
  addEventListener("pointerdown", remember, { capture: true });
  return (step) => {
    remember();
    if (step !== "reset") {
      zoomBar()?.querySelector<HTMLElement>(`[iron-icon="pdf:${buttons[step]}"]`)?.click();
      return;
    }
    const field = zoomField();
    if (!field || opened === undefined) return;
    field.value = opened;
    field.dispatchEvent(new Event("change"));
  };
}

function zoomBar(): Element | null | undefined {
  const viewer = document.querySelector("pdf-viewer")?.shadowRoot;
  return viewer?.querySelector("viewer-toolbar")?.shadowRoot?.querySelector("#zoom-controls");
}

function zoomField(): HTMLInputElement | null | undefined {
  return zoomBar()?.querySelector("input");
}
