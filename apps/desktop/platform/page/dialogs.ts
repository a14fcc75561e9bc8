// A question of the shell to the person at this window. It is modal: the page waits
// behind it.

import { TAKEN_BY_INPUT_METHOD } from "@orvane/protocol/input-method";
import type { MessageOptions } from "../host.ts";
import { element, focusedElement, isInField, type Layer } from "./layer.ts";

export interface DialogAnswer {
  readonly button: number;
  readonly checked: boolean;
}

let questions = 0;

/** A yes can be meant only by somebody who has seen the question for so long, and isn't writing. */
const READ_MS = 500;
let lastLetter = Number.NEGATIVE_INFINITY;
const isLetter = (event: KeyboardEvent) => {
  const { key, keyCode, ctrlKey, metaKey } = event;
  // Where it types further letters, AltGr counts as Ctrl and Alt.
  const isChord = (ctrlKey || metaKey) && !event.getModifierState("AltGraph");
  const isTyped = key !== " " && [...key].length === 1 && !isChord;
  return isTyped || keyCode === TAKEN_BY_INPUT_METHOD;
};
const noteLetter = (event: KeyboardEvent) => {
  if (isLetter(event)) lastLetter = event.timeStamp;
};
addEventListener("keydown", noteLetter, { capture: true });

/** Others, such as one for numbers, have no caret. */
function isTextField(element: Element | null): element is HTMLTextAreaElement | HTMLInputElement {
  const isField = element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement;
  return isField && element.selectionStart !== null;
}

/** Whether somebody may end with Enter, at any moment, what they have begun to write. */
function isWriting(isNotice: boolean): boolean {
  // The question brings its window to the front, over whatever they are busy with.
  if (!document.hasFocus()) return true;
  const focused = focusedElement();
  if (isTextField(focused)) return focused.value !== "";
  // Nobody knows what is written in a frame. Most read there, and a notice asks for no yes.
  return focused instanceof HTMLIFrameElement && !isNotice;
}

/** Screen readers notice only what comes into an element that they know already. */
const KNOWN_MS = 200;
const HEARD_MS = 5000;

export function showDialog(
  layer: Layer,
  options: MessageOptions,
  answer: (answer: DialogAnswer) => void,
): void {
  // The question takes the keys away from what is being written.
  const restsInMs = lastLetter + READ_MS - performance.now();
  if (restsInMs > 0 && isInField()) {
    setTimeout(() => showDialog(layer, options, answer), restsInMs);
    return;
  }
  let seenSince = Number.POSITIVE_INFINITY;
  const isMeant = ({ timeStamp }: Event) => timeStamp - Math.max(seenSince, lastLetter) >= READ_MS;
  /** By Tab, with the question in sight. */
  let hasChosen = false;
  const box = element("input", { type: "checkbox", checked: options.checkbox?.checked ?? false });
  const buttons = options.buttons.map((label, index) =>
    element("button", {
      textContent: label,
      className: index === 0 ? "default" : "",
      onclick(event) {
        if (isMeant(event)) close(index);
      },
    }),
  );
  questions += 1;
  const question = element(
    "div",
    { id: `question-${questions}`, className: "question", tabIndex: -1 },
    element("h2", { textContent: options.message }),
    ...(options.detail ? [element("p", { className: "detail", textContent: options.detail })] : []),
  );
  const dialog = element(
    "dialog",
    { className: "dialog", ariaLabel: options.title ?? options.message },
    question,
    ...(options.checkbox ? [element("label", {}, box, options.checkbox.label)] : []),
    element("div", { className: "buttons" }, ...buttons),
  );
  // Whoever listens hears what is asked before the button that says yes to it. As an alert, the
  // whole dialog would be read out three times.
  dialog.setAttribute("aria-describedby", question.id);
  const close = (button: number) => {
    dialog.close();
    dialog.remove();
    answer({ button, checked: box.checked });
  };
  dialog.oncancel = (event) => {
    event.preventDefault();
    close(buttons.length - 1);
  };
  dialog.onkeydown = (event) => {
    // The page's own keys rest as long as the question stands.
    event.stopPropagation();
    // Whoever still writes hasn't seen it. An Enter is for their text until they choose a button.
    if (isLetter(event) && !hasChosen) question.focus();
    hasChosen ||= event.key === "Tab" && isMeant(event);
    // A key that is still held was for what led here.
    if (event.repeat && ["Enter", " "].includes(event.key)) event.preventDefault();
  };
  const first = isWriting(buttons.length === 1) ? question : buttons[0];
  layer.add(dialog);
  dialog.showModal();
  requestAnimationFrame(() =>
    requestAnimationFrame((now) => {
      seenSince = now;
    }),
  );
  // What Enter does comes last: such news drown out which button has the focus.
  const enter = first === question ? undefined : first?.textContent;
  tell(dialog, [options.message, options.detail, enter].filter(Boolean).join(" "));
  first?.focus();
}

/**
 * A question often comes as the button that led to it goes away. A screen reader that has lost its
 * place that way says nothing of where the focus is, but tells all news.
 */
function tell(dialog: HTMLElement, words: string): void {
  const news = element("div", { className: "heard", ariaLive: "assertive" });
  dialog.append(news);
  setTimeout(() => {
    news.textContent = words;
    setTimeout(() => news.remove(), HEARD_MS);
  }, KNOWN_MS);
}
