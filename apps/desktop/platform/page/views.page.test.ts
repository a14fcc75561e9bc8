import { AWAITS_VIEW, VIEW_SLOT, WANTS_FOCUS } from "@orvane/protocol/bridge";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { PageKeys } from "./keys.ts";
import { PageViews } from "./views.ts";

const looks = { background: "", content: "viewer", isSearched: false } as const;

function openPanel(): HTMLElement {
  const panel = document.createElement("p");
  panel.tabIndex = -1;
  panel.style.cssText = "position: fixed; inset: 0; width: 220px; height: 220px; margin: 0";
  document.body.append(panel);
  return panel;
}

function place(views: PageViews, view: string, isShown = true): void {
  const bounds = isShown ? { x: 10, y: 0, width: 200, height: 200 } : null;
  views.place({ kind: "placeView", view, bounds, name: undefined });
}

test("a view with a field gets the focus of whoever opened it, and again when it comes back", async () => {
  const panel = openPanel();
  const message = document.createElement("textarea");
  message.style.cssText = "position: fixed; left: 300px";
  document.body.append(message);
  const call = vi.fn();
  const views = new PageViews(call);
  const html = `<input><script>
    const ask = () => parent.postMessage(${JSON.stringify(WANTS_FOCUS)}, "*");
    addEventListener("message", ask);
    ask();
  </script>`;
  const url = URL.createObjectURL(new Blob([html], { type: "text/html" }));
  panel.focus();
  views.open({ ...looks, kind: "openView", view: "document", url });
  place(views, "document");
  await vi.waitFor(() => expect(call).toHaveBeenCalledExactlyOnceWith("document"));
  place(views, "document", false);
  place(views, "document");
  await vi.waitFor(() => expect(call).toHaveBeenCalledTimes(2));

  // Who writes a message goes on.
  place(views, "document", false);
  message.focus();
  const asked = vi.fn();
  addEventListener("message", asked);
  place(views, "document");
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  expect(call).toHaveBeenCalledTimes(2);
  removeEventListener("message", asked);
  views.close({ kind: "closeView", view: "document" });
  panel.remove();
  message.remove();
});

test("words that are looked for in a file on its way wait for its viewer, and no other hears them", async () => {
  const panel = openPanel();
  const placeOf = (slot: string) => `<i ${AWAITS_VIEW}="viewer" ${VIEW_SLOT}="${slot}">Loading</i>`;
  panel.innerHTML = placeOf("before");
  const call = vi.fn();
  const views = new PageViews(call);
  const keys = new PageKeys(() => undefined, undefined, views);
  const chord = { key: "F", ctrl: true, alt: false, shift: false, meta: false };
  keys.watched = { kind: "watchKeys", keys: [], blocked: [], find: [chord] };
  const open = (view: string) => {
    views.open({ ...looks, kind: "openView", view, slot: view, url: "about:blank" });
    place(views, view);
  };
  open("before");
  views.ready({ kind: "viewReady", view: "before" });
  // The page shows another file by now, and the host hasn't hidden the view of the last one.
  panel.innerHTML = placeOf("next");
  panel.focus();
  await userEvent.keyboard("{Control>}f{/Control}oakk{Backspace}");
  open("next");
  expect(call).not.toHaveBeenCalled();
  views.ready({ kind: "viewReady", view: "next" });
  expect(call).toHaveBeenCalledExactlyOnceWith("next");
  await userEvent.keyboard("s");
  const menu = document.createElement("p");
  menu.style.cssText = `${panel.style.cssText}; z-index: 50`;
  document.body.append(menu);
  const heard = vi.fn();
  panel.addEventListener("keydown", heard);
  await userEvent.keyboard("{ArrowDown}");
  expect(heard).toHaveBeenCalled();
  menu.remove();
  const taken = views.takeKeys("next");
  dispatchEvent(new Event("blur"));
  const words = ["f", "o", "a", "k", "k", "Backspace", "s"];
  expect((await taken).map(({ key }) => key)).toEqual(words);
  for (const view of ["before", "next"]) views.close({ kind: "closeView", view });
  panel.remove();
});
