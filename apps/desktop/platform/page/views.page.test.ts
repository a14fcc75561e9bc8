import { AWAITS_VIEW, WANTS_FOCUS } from "@orvane/protocol/bridge";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { FocusKeeper } from "./focus-keeper.ts";
import { PageKeys } from "./keys.ts";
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
  const view = { view: "document", background: "", content: "viewer", isSearched: false } as const;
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

test("words that are looked for in a file on its way wait for its viewer", async () => {
  const panel = document.createElement("p");
  panel.tabIndex = -1;
  panel.style.cssText = "position: fixed; inset: 0; width: 220px; height: 220px; margin: 0";
  panel.innerHTML = `<i ${AWAITS_VIEW}="viewer">Loading</i>`;
  document.body.append(panel);
  const views = new PageViews(new FocusKeeper(() => undefined));
  const given: string[] = [];
  const keys = new PageKeys(
    (report) => report.kind === "keyForView" && given.push(report.key.key),
    undefined,
    views,
  );
  const chord = { key: "F", ctrl: true, alt: false, shift: false, meta: false };
  keys.watched = { kind: "watchKeys", keys: [], blocked: [], find: [chord] };
  panel.focus();
  await userEvent.keyboard("{Control>}f{/Control}oak");
  expect(given).toEqual([]);
  const url = URL.createObjectURL(new Blob([html], { type: "text/html" }));
  const view = { view: "document", background: "", content: "viewer", isSearched: false } as const;
  views.open({ ...view, kind: "openView", url });
  const bounds = { x: 10, y: 0, width: 200, height: 200 };
  views.place({ kind: "placeView", view: "document", bounds, name: undefined });
  await vi.waitFor(() => expect(given).toEqual(["f", "o", "a", "k"]));
  views.close({ kind: "closeView", view: "document" });
  panel.remove();
});
