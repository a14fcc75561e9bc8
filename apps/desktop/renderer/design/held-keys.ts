// A key that is held down goes on wherever the focus goes meanwhile. The Enter that opens a
// conversation would send the draft that waits there, and what deletes one text would begin with the
// next. Keys that do such things count only where they were pressed.

import { TWICE_MS } from "@orvane/protocol/bridge";

const doesSomething = /^(?: |Enter|Escape|Backspace|Delete)$/;

/** The last press, which any other key ends. */
interface Press {
  readonly key: string;
  /** Null where it counts nowhere. */
  readonly focused: Element | null;
  readonly at: number;
}

let pressed: Press = { key: "", focused: null, at: 0 };

/** The Enter that brings another of our windows may come twice there. */
const enters = new BroadcastChannel("enters");

function onKeyDown(event: KeyboardEvent): void {
  // What the page passes on counts where it was pressed.
  if (!event.isTrusted) return;
  const { key, repeat, timeStamp: at } = event;
  if (key === "Enter") enters.postMessage("");
  const focused = document.activeElement;
  const isTwice = /^(?: |Enter)$/.test(key) && pressed.key === key && at - pressed.at < TWICE_MS;
  pressed = repeat || isTwice ? { ...pressed, at } : { key, focused, at };
  if (!doesSomething.test(key) || (pressed.key === key && pressed.focused === focused)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** What had the focus has just gone: an Enter that was meant for it isn't for what has it now. */
export function forgetPressed(): void {
  const at = performance.now();
  const isClosed = pressed.key === "Escape" && at - pressed.at < TWICE_MS;
  // Whoever has just closed it knows.
  if (!isClosed) pressed = { key: "Enter", focused: null, at };
}

/** For a key that moves the focus to where it acts. */
export function takePressAlong(): void {
  pressed = { ...pressed, focused: document.activeElement };
}

/** Whoever has written since then, by keys or not, means what stands there. */
function onWriting({ data }: InputEvent): void {
  if (data?.trim()) pressed = { ...pressed, at: Number.NEGATIVE_INFINITY };
}

/** To be called before anything else listens. */
export function keepHeldKeys(): void {
  addEventListener("keydown", onKeyDown, true);
  addEventListener("beforeinput", onWriting, true);
  enters.addEventListener("message", forgetPressed);
  // The Enter that closes another window may go on here.
  addEventListener("blur", () => {
    pressed = { ...pressed, focused: null };
  });
}
