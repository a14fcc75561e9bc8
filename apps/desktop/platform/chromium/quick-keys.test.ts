/*
 * Presses keys in a window's page through the browser's protocol, and checks where they end up
 * when a view in that page is meant to have them. One host and one owner page serve all tests, so
 * each test sets the focus itself before it types. The view's page records what it hears, and the
 * tests poll until the record or the field's text is as expected.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { ViewOptions } from "../host.ts";
import type { ChromiumPage } from "./page.ts";
import { startTestHost, type TestHost } from "./test-host.ts";
import type { ChromiumView } from "./view.ts";

let running: TestHost;
let owner: ChromiumPage;
beforeAll(async () => {
  running = await startTestHost();
  // The panel can take the focus from a script only, by its tabindex of -1. The textarea is the
  // field that stray keys would end up in.
  ({ page: owner } = await running.open(
    '<div id="panel" tabindex="-1" style="position: fixed; inset: 0"></div><textarea id="message"></textarea>',
  ));
});
afterAll(() => running.end());

/**
 * The view is closed when the calling test finishes, passed or not, so that none is left over the
 * shared page for the next one.
 */
function openView(host: string, answer: ViewOptions["answer"]): ChromiumView {
  const looks = { background: "#fff", content: "page", escape: "shared" } as const;
  const view = running.openView({ owner, host, answer, ...looks });
  onTestFinished(() => view.close());
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  return view;
}

const CTRL = 2;
/**
 * Key, virtual key code and, for two of them, the modifier. No key comes twice, so a lost, doubled
 * or swapped one shows in the joined record.
 */
const keys = [
  ["End", 35],
  ["PageUp", 33],
  ["-", 189, CTRL],
  ["=", 187, CTRL],
  ["x", 88],
  ["Home", 36],
  ["PageDown", 34],
] as const;

// The first one brings the focus there, which takes a while. The others come to the page around
// the view, or to the view before it knows that they are meant for it.
test.each([
  ["one after the other", ""],
  ["at once, while the window is busy", "window"],
  ["at once, while the view is busy", "view"],
])("keys typed %s reach a view in their order, each once", async (speed, busy) => {
  // Pages have functions of their own, also by the names of the browser's.
  const html = `<script>heard = [];
    function focus() {}
    addEventListener("keydown", ({ key, repeat }) => heard.push(key + (repeat ? "*" : "")));</script>`;
  // Each case gets a host of its own, as "one after the other" becomes
  // "one-after-the-other.invalid".
  const view = openView(`${speed.replaceAll(/\W/g, "-")}.invalid`, async () => ({
    status: 200,
    headers: [["Content-Type", "text/html"]],
    body: new TextEncoder().encode(html),
  }));
  await view.load("/");
  await owner.evaluate("panel.focus()");
  const work = "for (const start = performance.now(); performance.now() - start < 100; );";
  // Not awaited, as the keys have to arrive during these 100 ms. An empty string skips it.
  if (busy) void (busy === "view" ? view : owner).evaluate(work);
  const pressed: Promise<unknown>[] = [];
  for (const [key, windowsVirtualKeyCode, modifiers = 0] of keys)
    for (const type of ["rawKeyDown", "keyUp"]) {
      // PageDown alone is sent as a repeat, which the page records as "PageDown*": the flag has to
      // survive the way to the view.
      const event = { type, key, modifiers, windowsVirtualKeyCode, autoRepeat: key === "PageDown" };
      pressed.push(owner.protocol("Input.dispatchKeyEvent", event));
      // Without this wait, all 14 events are under way before the first is answered.
      if (speed === "one after the other") await pressed.at(-1);
    }
  await Promise.all(pressed);
  await vi.waitFor(
    async () => expect(await view.evaluate("heard.join()")).toBe("End,PageUp,-,=,x,Home,PageDown*"),
    10_000,
  );
});

test("keys pressed around a page that never comes reach no field later", async () => {
  // The answer stays pending for good, so the load can't be awaited either.
  const asked = vi.fn(() => new Promise<never>(() => undefined));
  void openView("never.invalid", asked).load("/");
  await vi.waitFor(() => expect(asked).toHaveBeenCalled(), 30_000);
  const type = (text: string) =>
    owner.protocol("Input.dispatchKeyEvent", { type: "keyDown", key: text, text });
  await owner.evaluate("panel.focus()");
  // Typed while the panel has the focus. Had they been held back and given out later, the field
  // would have more than "yes".
  for (const text of " x") await type(text);
  await owner.evaluate("message.focus()");
  for (const text of "yes") await type(text);
  await vi.waitFor(async () => expect(await owner.evaluate("message.value")).toBe("yes"));
});
