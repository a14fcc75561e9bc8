/*
 * Uses the cards in a conversation as a person would: writes a message, waits for a button in the
 * answer, clicks it and waits for what follows. The tests share one signed-in application, so they
 * run in order and the conversation grows from one to the next. What a test waits for therefore
 * has to be told apart from what earlier messages left on the page.
 */
import { TestToolServer } from "@orvane/connectors/test-tool-server";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Application } from "./application.ts";
import * as person from "./person.ts";
import { openedPage, startSignedIn } from "./sign-in.ts";

let app: Application;
beforeAll(async () => {
  app = await startSignedIn();
});
afterAll(() => app.discard());

/**
 * Gives the text of an expression, not an element. It yields undefined until a message holds an
 * enabled button with that text, so it can be handed to until as it is, and clicked once it is
 * there.
 */
const button = (text: string) =>
  `[...document.querySelectorAll("[data-message-id] button:enabled")].find((one) => one.textContent.includes(${JSON.stringify(text)}))`;

const say = (text: string) => person.say(app, text);
const press = (name: string) => person.press(app, name);

test("A card computes while it is used, and its answer reaches the teammate", async () => {
  await say("What if we changed the price?");
  await app.until(button("Go with $18"));
  await app.evaluate("document.querySelector('input[type=range]').focus()");
  // Carries a virtual key code, which app.press doesn't send. One step to the right takes the
  // slider from 18 to 19, and the button's label has to follow.
  const right = { key: "ArrowRight", code: "ArrowRight", windowsVirtualKeyCode: 39 };
  await app.protocol("Input.dispatchKeyEvent", { type: "keyDown", ...right });
  await app.until(button("Go with $19"));
  await app.evaluate(`${button("Go with $19")}.click()`);
  await app.until(button("Submitted"));
  await app.until("document.body.innerText.includes('Decided, then.')");
  // The answer travels as a message with a marker for the program; people reading the conversation
  // must not see it.
  const said = await app.evaluate<string>(
    "document.querySelector('[data-message-list]').innerText",
  );
  expect(said).not.toContain("[ui-submit");
});

test("A teammate asks before it acts, and goes on once it was answered", async () => {
  await say("What's in my home folder?");
  await press("Connect this computer");
  await person.agreeToShell(app);
  await app.until(button("Allow once"));
  await app.evaluate(`${button("Allow once")}.click()`);
  await app.until("document.body.innerText.includes('Done. The agent will continue.')");
  await app.until(person.shows("Here's what I found"));
});

test("A service is connected in the browser, and asked for until it is always allowed", async () => {
  const server = await TestToolServer.start();
  await press("Connect apps");
  await press("Connect: Your own server");
  const page = await openedPage(app);
  // The test posts the form itself, in place of a person at the browser page that the application
  // opened.
  const form = new URLSearchParams({ do: "connect", address: server.address });
  const leaving = await (await fetch(page, { method: "POST", body: form })).text();
  // The link stands in HTML, where & is written as &#38;. It has to be turned back before the
  // address is fetched, or the parameters after the first would get wrong names.
  const [, link = ""] = /href="([^"]+)/.exec(leaving) ?? [];
  expect(await (await fetch(link.replaceAll("&#38;", "&"))).text()).toContain("Connected");
  await app.until(person.control("Add account: test"));
  // The next message is typed into the page, so the dialog has to be gone first.
  await app.press("Escape");
  await app.until("!document.querySelector('[role=dialog]')");

  await say("use create_page title: Tea");
  await app.until(button("Always allow"));
  await app.until(person.shows("covers the first thing done for a message"));
  await app.evaluate(`${button("Always allow")}.click()`);
  await app.until("document.body.innerText.includes('Always allowed. You can undo this')");
  await app.until(`document.body.innerText.includes('create_page: {"title":"Tea"}')`);
  // Nothing is pressed this time: the result has to come by itself, because the permission given
  // for Tea holds for Cake too.
  await say("use create_page title: Cake");
  await app.until(`document.body.innerText.includes('create_page: {"title":"Cake"}')`);

  await press("Connect apps");
  await press("Take back: ");
  await app.until(`!${person.control("Take back: ")}`);
  await server.stop();
});
