// What a person does in the main window.

import type { Application } from "./application.ts";

const composer = "document.querySelector('textarea[data-composer]')";

export async function say(app: Application, text: string): Promise<void> {
  await app.until(composer);
  await app.evaluate(`${composer}.focus()`);
  await app.protocol("Input.insertText", { text });
  await pressEnter(app);
}

async function pressEnter(app: Application): Promise<void> {
  const enter = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, text: "\r" };
  await app.protocol("Input.dispatchKeyEvent", { type: "keyDown", ...enter });
}

/** The button with this name, or the last whose name holds it. */
export const control = (name: string) =>
  `[...document.querySelectorAll("button:enabled")].findLast((one) => (one.ariaLabel ?? one.textContent).includes(${JSON.stringify(name)}))`;

export async function press(app: Application, name: string): Promise<void> {
  // It is found and pressed in one go: what is there now may be drawn anew the next moment.
  await app.until(`(() => { const found = ${control(name)}; found?.click(); return found; })()`);
}

export const shows = (text: string) => `document.body.innerText.includes(${JSON.stringify(text)})`;

/** The focus is in a question of the shell's. */
export const isAsking =
  "document.activeElement !== document.body && document.activeElement?.parentElement === document.documentElement";

/** Yes, where the shell asks since no page may answer. It takes none before it could be read. */
export async function agreeToShell(app: Application): Promise<void> {
  await app.until(isAsking);
  const isAnswered = () =>
    app.until(`!(${isAsking})`, 0, 1000).then(
      () => true,
      () => false,
    );
  do await pressEnter(app);
  while (!(await isAnswered()));
}
