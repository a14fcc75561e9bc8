// A question of the shell to the person at this window. It is modal: the page waits
// behind it.

import type { MessageOptions } from "../dialogs.ts";
import { element, type Layer } from "./layer.ts";

export interface DialogAnswer {
  readonly button: number;
  readonly checked: boolean;
}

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
  const heading = element("h2", { textContent: options.message });
  const dialog = element(
    "dialog",
    { className: "dialog", ariaLabel: options.title ?? options.message },
    heading,
    ...(options.detail ? [element("p", { className: "detail", textContent: options.detail })] : []),
    ...(options.checkbox ? [element("label", {}, box, options.checkbox.label)] : []),
    element("div", { className: "buttons" }, ...buttons),
  );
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
  buttons[options.defaultId]?.focus();
}
