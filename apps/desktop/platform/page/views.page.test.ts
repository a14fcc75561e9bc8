import { AWAITS_VIEW, VIEW_SLOT, WANTS_FOCUS } from "@orvane/protocol/bridge";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { FocusKeeper } from "./focus-keeper.ts";
import { PageKeys } from "./keys.ts";
import type { RelayReport } from "./relay-messages.ts";
import { PageViews } from "./views.ts";

const html = `<input><script>
  const ask = () => parent.postMessage(${JSON.stringify(WANTS_FOCUS)}, "*");
  addEventListener("message", ask);
  ask();
</script>`;

test("a view with a field gets the focus of whoever opened it, and again when it comes back", async () => {
  const panel = document.createElement("p");
  panel.tabIndex = -1;
  panel.style.cssText = "position: fixed; inset: 0; width: 220px; height: 220px; margin: 0";
  const message = document.createElement("textarea");
  message.style.cssText = "position: fixed; left: 300px";
  document.body.append(panel, message);
  const views = new PageViews(new FocusKeeper(() => undefined));
  const url = URL.createObjectURL(new Blob([html], { type: "text/html" }));
  const looks = { background: "", content: "viewer", isSearched: false, isEmpty: false } as const;
  const view = { view: "document", ...looks } as const;
  const place = (isShown: boolean) => {
    const bounds = isShown ? { x: 10, y: 0, width: 200, height: 200 } : null;
    views.place({ kind: "placeView", view: "document", bounds, name: undefined });
  };
  const isInView = () =>
    vi.waitFor(() => expect(document.activeElement?.matches("html > div")).toBe(true));
  panel.focus();
  views.open({ ...view, kind: "openView", url });
  place(true);
  await isInView();
  place(false);
  panel.focus();
  place(true);
  await isInView();

  // Who writes a message goes on.
  place(false);
  message.focus();
  const asked = vi.fn();
  addEventListener("message", asked);
  place(true);
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  expect(document.activeElement).toBe(message);
  removeEventListener("message", asked);
  views.close({ kind: "closeView", view: "document" });
  panel.remove();
  message.remove();
});

test("words that are looked for in a file on its way wait for its viewer, and no other hears them", async () => {
  const panel = document.createElement("p");
  panel.tabIndex = -1;
  panel.style.cssText = "position: fixed; inset: 0; width: 220px; height: 220px; margin: 0";
  const placeOf = (slot: string) => `<i ${AWAITS_VIEW}="viewer" ${VIEW_SLOT}="${slot}">Loading</i>`;
  panel.innerHTML = placeOf("before");
  document.body.append(panel);
  const views = new PageViews(new FocusKeeper(() => undefined));
  const heard: string[] = [];
  const hear = (report: RelayReport) =>
    report.kind === "keyForView" && heard.push(`${report.view} ${report.key.key}`);
  const keys = new PageKeys(hear, undefined, views);
  const chord = { key: "F", ctrl: true, alt: false, shift: false, meta: false };
  keys.watched = { kind: "watchKeys", keys: [], blocked: [], find: [chord] };
  const open = (view: string, isEmpty = false) => {
    const html = '<script>onload = () => parent.postMessage("loaded", "*")</script>';
    const url = URL.createObjectURL(new Blob([html], { type: "text/html" }));
    const isSearched = false;
    views.open({
      kind: "openView",
      view,
      slot: view,
      url,
      background: "",
      content: "viewer",
      isSearched,
      isEmpty,
    });
    const bounds = { x: 10, y: 0, width: 200, height: 200 };
    views.place({ kind: "placeView", view, bounds, name: undefined });
  };
  open("before");
  // The page shows another file by now, and the host hasn't hidden the view of the last one.
  panel.innerHTML = placeOf("next");
  panel.focus();
  await userEvent.keyboard("{Control>}f{/Control}oakk{Backspace}");
  // Its process may wait already, with a page that hears nothing.
  const loaded = new Promise((resolve) => addEventListener("message", resolve, { once: true }));
  open("next", true);
  await loaded;
  expect(heard).toEqual([]);
  open("next");
  await vi.waitFor(() =>
    expect(heard).toEqual(["f", "o", "a", "k", "k", "Backspace"].map((key) => `next ${key}`)),
  );
  for (const view of ["before", "next"]) views.close({ kind: "closeView", view });
  panel.remove();
});
