// The browser lets a page in a frame take the focus only while the person is busy there, which it
// takes them to be for some seconds after each click or key. They may type for somebody else by then.

import { focusedElement, isLayer } from "./layer.ts";

/** To hand that right on uses it up, whoever it is for. */
const toNobody = { targetOrigin: "https://nobody.invalid", delegate: "fullscreen" };

/** `tell` hears when the right is gone, and with it that of the window around. */
function end(tell: () => void): void {
  if (!navigator.userActivation.isActive) return;
  window.postMessage("", toNobody);
  tell();
}

/** For a frame, once the focus has left it. */
export function endActivation(tell: () => void): void {
  // A field that loses the focus with its page hears of it before the window does.
  const onBlur = ({ isTrusted }: Event) => isTrusted && !document.hasFocus() && end(tell);
  addEventListener("blur", onBlur, { capture: true });
  // Some pages want no focus when they are pressed.
  const onPress = ({ isTrusted }: Event) =>
    isTrusted && setTimeout(() => !document.hasFocus() && end(tell));
  addEventListener("mouseup", onPress, { capture: true });
}

/**
 * A page that is busy as the person leaves has yet to hear of it: where it moves the focus within itself,
 * it takes it from them. One that goes on doing so could hear most of what they type elsewhere.
 */
const MOST_THEFTS = 3;

/**
 * For the window. Somebody who presses there means it, though the news that a frame has the focus may
 * come later: the browser only knows who was the last to say that it was pressed. `onKept` hears each
 * time how often the focus was kept. The answer is for when all frames have heard of that time, and
 * for a focus that goes to one as it should.
 */
export function keepFocus(
  tell: () => void,
  onKept: (times: number) => void,
  stop: (frame: HTMLIFrameElement) => void,
): (times?: number) => void {
  let isKept = false;
  let times = 0;
  let isAway = false;
  let isOverFrame = false;
  /** Since the last press in the window. */
  let thefts = 0;
  /** Had the focus when a frame took it unasked. */
  let left: HTMLElement | undefined;
  const listen = (type: string, hear: (event: Event) => void) =>
    addEventListener(type, (event) => event.isTrusted && hear(event), { capture: true });
  // A busy frame hears too late that the focus has left it, and the page around it never does.
  const onReturn = () => {
    if (isAway) end(tell);
    isAway = false;
  };
  const keep = () => {
    isKept = true;
    times += 1;
    onKept(times);
  };
  const takeBack = () => {
    const frame = focusedElement();
    if (!(frame instanceof HTMLIFrameElement)) return;
    thefts += 1;
    if (thefts > MOST_THEFTS) stop(frame);
    (left ?? window).focus();
    keep();
  };
  listen("pointerdown", () => {
    keep();
    thefts = 0;
    left = undefined;
    onReturn();
  });
  listen("pointerover", ({ target }) => {
    isOverFrame = target instanceof HTMLIFrameElement || isLayer(target);
  });
  listen("keydown", (event) => {
    if ((event as KeyboardEvent).key === "Tab") isKept = false;
  });
  listen("blur", ({ target }) => {
    if (target instanceof HTMLElement) left = target;
    if (target !== window) return;
    isAway = true;
    if (isOverFrame) left = undefined;
    else if (isKept) setTimeout(takeBack);
  });
  listen("focus", ({ target }) => {
    if (target !== window) return;
    onReturn();
    if (document.activeElement === document.body) left?.focus();
  });
  return (heard = times) => {
    if (heard === times) isKept = false;
  };
}
