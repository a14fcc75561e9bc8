// Runs in a world of its own inside the main frame of every document, before the
// page's scripts, and is the only one there that can speak to the host. It hands
// the page's bridge one end of a message port and passes texts on, both ways. It
// also tells the host what happens to the window.

import type { HostOrder, RelayReport } from "./relay-messages.ts";

declare global {
  /** Installed by the host in this world alone. */
  function orvaneReport(text: string): void;
  function orvaneDeliver(text: string): void;
  function orvaneOrder(order: HostOrder): void;
  function orvaneFile(id: number): File | undefined;
}

const BRIDGE_KEY = "ORVANE_BRIDGE_KEY";

function report(message: RelayReport): void {
  orvaneReport(JSON.stringify(message));
}

function connectPage(): void {
  const { port1: port, port2: pagePort } = new MessageChannel();
  const files = new Map<number, File>();
  let lastFile = 0;

  port.onmessage = ({ data }: MessageEvent<{ text: string; files: readonly File[] }>) => {
    const ids = data.files.map((file) => {
      lastFile += 1;
      files.set(lastFile, file);
      return lastFile;
    });
    report({ kind: "call", text: data.text, files: ids });
  };
  globalThis.orvaneDeliver = (text) => port.postMessage(text);
  globalThis.orvaneFile = (id) => {
    const file = files.get(id);
    files.delete(id);
    return file;
  };
  const offer = () => dispatchEvent(new MessageEvent(BRIDGE_KEY, { ports: [pagePort] }));
  // Whichever world's script runs second completes the handshake.
  addEventListener(`${BRIDGE_KEY} ready`, offer, { once: true });
  offer();
}

function watchWindow(): void {
  let last = "";
  const tellBounds = () => {
    const bounds = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
    const text = JSON.stringify(bounds);
    if (text !== last) report({ kind: "bounds", bounds });
    last = text;
  };
  let focused = false;
  const tellFocus = () => {
    if (document.hasFocus() === focused) return;
    focused = !focused;
    report({ kind: "focus", focused });
  };
  // Moving a window raises no event in its page.
  setInterval(() => {
    if (focused) tellBounds();
  }, 250);
  addEventListener("resize", tellBounds);
  addEventListener("focus", tellFocus);
  // Focus may only have gone into a frame of the page.
  addEventListener("blur", () => setTimeout(tellFocus));
  tellFocus();
  tellBounds();
  requestAnimationFrame(() => requestAnimationFrame(() => report({ kind: "painted" })));
}

let watchedChord: Extract<HostOrder, { kind: "watchChord" }> | undefined;

/** Repeats of a held chord stay away from the page; the host only hears of them. */
function watchKeys(): void {
  const isWatched = (event: KeyboardEvent) =>
    watchedChord !== undefined &&
    event.code === watchedChord.code &&
    event.ctrlKey === watchedChord.ctrl &&
    event.metaKey === watchedChord.meta &&
    !event.altKey &&
    !event.shiftKey;
  addEventListener(
    "keydown",
    (event) => {
      if (!event.repeat || !isWatched(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      report({ kind: "chordRepeated" });
    },
    { capture: true },
  );
  addEventListener("keyup", () => report({ kind: "keyUp" }), { capture: true });
}

if (window === window.top) {
  connectPage();
  watchKeys();
  watchWindow();
  globalThis.orvaneOrder = (order) => {
    switch (order.kind) {
      case "watchChord":
        watchedChord = order;
    }
  };
}
