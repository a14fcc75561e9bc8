/*
 * Drives the page of one signed-in application that all tests here share, with scripts run in the
 * page and input sent through the browser's debugging protocol. The order of the tests matters:
 * the search looks for the sentence that the first one sent, and the change to Japanese stands
 * last because other tests find buttons by their English labels. A test that leaves a draft or a
 * dialog behind disturbs the next, so they clear up after themselves.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

let app: Application;
beforeAll(async () => {
  app = await startSignedIn();
});
afterAll(() => app.discard());

/**
 * Source text, not an element: it is pasted into scripts and looked up afresh in each, so a
 * redrawn page does no harm.
 */
const composer = "document.querySelector('textarea[data-composer]')";
const lastMessage = "[...document.querySelectorAll('[data-message-id]')].at(-1)";

async function say(text: string): Promise<void> {
  await app.evaluate(`${composer}.focus()`);
  await app.protocol("Input.insertText", { text });
  await press("Enter");
}

async function press(key: string, modifiers = 0): Promise<void> {
  // A letter goes out with its place on the keyboard and the code of its capital: "k" becomes KeyK
  // and 75.
  const code = key.length === 1 ? `Key${key.toUpperCase()}` : key;
  const windowsVirtualKeyCode =
    { Enter: 13, Escape: 27, ArrowDown: 40 }[key] ?? key.toUpperCase().charCodeAt(0);
  const event = { key, code, modifiers, windowsVirtualKeyCode };
  // Only a key event with a text types something. Enter needs the carriage return, and a letter
  // gets its text only with nothing held, so that a shortcut leaves no letter in a field.
  await app.protocol("Input.dispatchKeyEvent", {
    type: "keyDown",
    ...event,
    ...(key === "Enter" && { text: "\r" }),
    ...(key.length === 1 && modifiers === 0 && { text: key }),
  });
  await app.protocol("Input.dispatchKeyEvent", { type: "keyUp", ...event });
}

test("A question gets a streamed answer that stays as one message", async () => {
  await app.until(composer);
  // On a busy machine, the answer may be whole before anybody could ask the page for that.
  await app.evaluate(`void (hasWorked = new Promise((resolve) =>
    new MutationObserver(() => {
      if (document.querySelector('[role=status][aria-label*=working]')) resolve(true);
    }).observe(document, { subtree: true, childList: true, attributes: true })))`);
  await say("Write the announcement for our launch");
  // The promise lies in a global of the page. The void kept the first script from waiting for it,
  // which would have held up the question; this one waits.
  await app.evaluate("hasWorked");
  await app.until(`${lastMessage}?.textContent.includes("This is a sample")`);
  await app.until("!document.querySelector('[role=status][aria-label*=working]')");
  const text = await app.evaluate<string>(
    "document.querySelector('[data-message-list]').innerText",
  );
  // One occurrence splits the text into two pieces. An answer left standing twice would give
  // three.
  expect(text.split("Have a look")).toHaveLength(2);
});

test("The palette opens a conversation by name, and search finds what was said", async () => {
  const button = (name: string) => `document.querySelector('button[aria-label$="${name}"]')`;
  await app.evaluate(`${button("Command palette")}.click()`);
  await app.until("document.activeElement?.getAttribute('role') === 'combobox'");
  await app.protocol("Input.insertText", { text: "launch week" });
  // Enter takes the chosen entry, so the list must have settled on one first.
  await app.until("document.querySelectorAll('[role=dialog] [data-chosen]').length === 1");
  await press("Enter");
  await app.until("document.querySelector('section[aria-label=\"Launch week\"]')");

  await app.evaluate(`${button("Command palette")}.click()`);
  await app.until("document.activeElement?.getAttribute('role') === 'combobox'");
  await app.protocol("Input.insertText", { text: "announcement for our" });
  // The topic comes first that is called so.
  const search = `[...document.querySelectorAll("[role=dialog] [role=option]")].find(
    ({ textContent }) => textContent.includes("Search messages for"))`;
  await app.until(search);
  await app.evaluate(`${search}.click()`);
  await app.until("document.querySelector('[role=dialog] mark')");
  await press("Enter");
  await app.until(`document.querySelector("section[aria-label=Orvane]")`);
  await app.until(
    "document.querySelector('[data-jumped]')?.textContent.includes('announcement for our launch')",
  );
  // It gives the focus back once it has faded away.
  await app.until("!document.querySelector('[role=dialog]')");
});

// The numbers are the protocol's sum of held keys: 2 is Ctrl and 8 is Shift, so 10 is both.
test.each([
  ["k", 2],
  ["n", 2],
  ["F", 10],
  ["f", 2],
])("What is typed right after %s with %i held is in the field that it opens", async (key, held) => {
  await app.evaluate(`${composer}.focus()`);
  // None waits for the one before it, as on a busy computer.
  const keys = [press(key, held), ...[..."orv"].map((letter) => press(letter))];
  await Promise.all(keys);
  expect(await app.evaluate("document.activeElement.value")).toBe("orv");
  // The composer had the focus when the keys were sent. A letter that came before the new field
  // was ready would have landed here.
  expect(await app.evaluate(`${composer}.value`)).toBe("");
  await press("Escape");
  await app.until("!document.querySelector('[role=dialog], [data-local-search-bar]')");
});

test("Enter pressed again and again in the menu leaves the draft, until more is typed", async () => {
  await app.evaluate(`${composer}.focus()`);
  await app.protocol("Input.insertText", { text: "Not yet" });
  // The shell copies by a key of its own, between the presses.
  const [right, down] = ["ArrowRight", "ArrowDown"];
  const copy = ["F10", right, right, down, down, down, "Enter"];
  const start = Date.now();
  for (const key of copy) await press(key);
  // A raw key press carries no text. Timestamps are in seconds, hence the division: the two
  // presses are dated 250 and 500 milliseconds after the start.
  const enter = { type: "rawKeyDown", key: "Enter", code: "Enter" };
  for (const at of [start + 250, start + 500])
    await app.protocol("Input.dispatchKeyEvent", { ...enter, timestamp: at / 1000 });
  expect(await app.evaluate(`${composer}.value`)).toBe("Not yet");
  // The x is typed into the page after the menu has closed, so the Enter behind it is meant for
  // the draft and sends it.
  for (const key of [...copy, "x", "Enter"]) await press(key);
  await app.until(`${composer}.value === ""`, 0, 5000);
  // Forward, where there is nothing. The last key that the page heard has sent a message.
  await app.protocol("Input.insertText", { text: "Nor this" });
  for (const key of ["F10", right, right, right, right, down, down, "Enter"]) await press(key);
  // A key still held down, as a repeat dated one second ahead. The draft has to stay at that
  // distance too.
  const held = { ...enter, autoRepeat: true, timestamp: Date.now() / 1000 + 1 };
  await app.protocol("Input.dispatchKeyEvent", held);
  expect(await app.evaluate(`${composer}.value`)).toBe("Nor this");
  // Empties the composer, which the next tests share.
  await app.evaluate(`${composer}.select()`);
  await press("Backspace");
});

test("News of a conversation stays unread until a window in use shows it", async () => {
  const row = (name: string) =>
    `[...document.querySelectorAll("[data-row-key]")].find(({ innerText }) => innerText.startsWith("${name}"))`;
  const mark = (name: string) => `${row(name)}.querySelector('[aria-label="Unread"]')`;
  // Wren is opened and then left for Milo, so that Wren's conversation starts out as read and is
  // no longer on the page when the news comes.
  await app.evaluate(`${row("Wren")}.querySelector("button").click()`);
  await app.until("document.querySelector('section[aria-label=Wren]')");
  await app.evaluate(`${row("Milo")}.querySelector("button").click()`);
  await app.until("document.querySelector('section[aria-label=Milo]')");

  const place = await app.evaluate<{ workspaceId: string; convStreamId: string }>(`(async () => {
    const { data } = await orvane.query("workspace.getShell", {});
    const workspaceId = data.active_workspace_id;
    const inbox = await orvane.query("inbox.open", { workspaceId });
    const { session_id } = inbox.data.rows.find(({ agent }) => agent?.name === "Wren");
    return { workspaceId, convStreamId: "session:" + session_id };
  })()`);
  const message = { ...place, content: "Thank you", entities: [], attachmentIds: [] };
  // Sent by a command instead of the composer, because the window has to stay with Milo.
  await app.evaluate(`orvane.command("conv.sendMessage", ${JSON.stringify(message)})`);
  await app.until(mark("Wren"));

  const { workspaceId, convStreamId: targetKey } = place;
  // The id holds a colon, which must not stand bare in the route: "session:1" becomes
  // /conv/session%3A1.
  const route = `/conv/${encodeURIComponent(targetKey)}`;
  const detached = JSON.stringify({ targetKey, workspaceId, route });
  await app.evaluate(`orvane.command("window.openDetached", ${detached})`);
  // The first window still shows Milo. It is the new window, showing Wren, that takes the mark
  // away here.
  await app.until(`!${mark("Wren")}`);
});

test("A changed language and theme reach the page at once", async () => {
  for (const choice of ["{ theme: 'dark' }", "{ locale: 'ja' }"])
    await app.evaluate(`window.orvane.command('settings.setAppearance', ${choice})`);
  await app.until("document.documentElement.lang === 'ja'");
  await app.until("document.documentElement.classList.contains('dark')");
  await app.until("document.querySelector('button[aria-label$=コマンドパレット]')");
});
