// A question of the shell to the person at this window. It is modal: the page waits
// behind it.

import type { MessageOptions } from "../dialogs.ts";
import { element, type Layer } from "./layer.ts";

export interface DialogAnswer {
  readonly button: number;
  readonly checked: boolean;
}

let questions = 0;

/** Screen readers notice only what comes into an element that they know already. */
const KNOWN_MS = 200;
const HEARD_MS = 5000;

export function showDialog(
  layer: Layer,
  options: MessageOptions,
  answer: (answer: DialogAnswer) => void,
): void {
  const box = element("input", { type: "checkbox", checked: options.checkbox?.checked ?? false });
  const buttons = options.buttons.map((label, index) =>
    element("button", {
      textContent: label,
      className: index === options.defaultId ? "default" : "",
      onclick: () => close(index),
    }),
  );
  questions += 1;
  const question = element(
    "div",
    { id: `question-${questions}` },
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
    close(options.cancelId);
  };
  // The page's own keys rest as long as the question stands.
  dialog.onkeydown = (event) => event.stopPropagation();
  layer.add(dialog);
  dialog.showModal();
  tell(dialog, [options.message, options.detail].filter(Boolean).join(" "));
  buttons[options.defaultId]?.focus();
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
