import { afterAll, beforeAll, expect, test } from "vitest";
import type { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

let app: Application;
beforeAll(async () => {
  app = await startSignedIn();
});
afterAll(() => app.discard());

const button = (text: string) =>
  `[...document.querySelectorAll("[data-message-id] button:enabled")].find((one) => one.textContent.includes(${JSON.stringify(text)}))`;

async function say(text: string): Promise<void> {
  const composer = "document.querySelector('textarea[data-composer]')";
  await app.until(composer);
  await app.evaluate(`${composer}.focus()`);
  await app.protocol("Input.insertText", { text });
  const enter = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, text: "\r" };
  await app.protocol("Input.dispatchKeyEvent", { type: "keyDown", ...enter });
}

test("A card computes while it is used, and its answer reaches the teammate", async () => {
  await say("What price should we ask?");
  await app.until(button("Go with $12"));
  await app.evaluate("document.querySelector('input[type=range]').focus()");
  const right = { key: "ArrowRight", code: "ArrowRight", windowsVirtualKeyCode: 39 };
  await app.protocol("Input.dispatchKeyEvent", { type: "keyDown", ...right });
  await app.until(button("Go with $13"));
  await app.evaluate(`${button("Go with $13")}.click()`);
  await app.until(button("Submitted"));
  await app.until("document.body.innerText.includes('Decided, then.')");
  const said = await app.evaluate<string>(
    "document.querySelector('[data-message-list]').innerText",
  );
  expect(said).not.toContain("[ui-submit");
});

test("A teammate asks before it acts, and goes on once it was answered", async () => {
  await say("Please run the tests");
  await app.until(button("Allow once"));
  await app.evaluate(`${button("Allow once")}.click()`);
  await app.until("document.body.innerText.includes('Done. The agent will continue.')");
  await app.until("document.body.innerText.includes('Thank you for trusting me')");
});

test("What is always allowed runs unasked, and is taken back in the settings", async () => {
  await say("Post this to the team");
  await app.until(button("Always allow"));
  await app.evaluate(`${button("Always allow")}.click()`);
  await app.until("document.body.innerText.includes('Always allowed. You can undo this')");
  await app.until("document.body.innerText.includes('nothing was sent')");
  await say("Post this to the team");
  await app.until("document.body.innerText.includes('You allowed this before')");

  const control = (name: string) =>
    `[...document.querySelectorAll("button, [role=menuitem], [role=tab]")].find((one) => (one.ariaLabel ?? one.textContent).includes(${JSON.stringify(name)}))`;
  const press = async (name: string) => {
    await app.until(control(name));
    const [x, y] = await app.evaluate<[number, number]>(
      `(({ x, y, width, height }) => [x + width / 2, y + height / 2])(${control(name)}.getBoundingClientRect())`,
    );
    const at = { x, y, button: "left", clickCount: 1 };
    await app.protocol("Input.dispatchMouseEvent", { type: "mousePressed", ...at });
    await app.protocol("Input.dispatchMouseEvent", { type: "mouseReleased", ...at });
  };
  await press("Ada Moreno");
  await press("Account settings");
  await press("Connectors");
  await app.until(control("Take back: "));
  await press("Take back: ");
  await app.until(`!${control("Take back: ")}`);
});
