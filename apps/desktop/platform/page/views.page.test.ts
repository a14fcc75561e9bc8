/*
 * Plays the host's part towards PageViews, with real frames and trusted keys: views are opened,
 * placed and made ready, and a mock records which one is called for the focus. The first test has
 * a PageViews of its own; the later two share one with a PageKeys, so they close their views
 * before they end. Keys typed too early are queued until takeKeys hands them over.
 */
import { AWAITS_VIEW, VIEW_SLOT, WANTS_FOCUS } from "@orvane/protocol/bridge";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { PageKeys } from "./keys.ts";
import { PageViews } from "./views.ts";

const looks = { background: "", content: "viewer", isSearched: false } as const;

function openPanel(): HTMLElement {
  const panel = document.createElement("p");
  panel.tabIndex = -1;
  // The bounds that place() gives have their middle at 110, 100, which lies within this square:
  // that is how PageViews tells that a focused panel is around the view.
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
  // Hiding made PageViews forget that it had called this frame, so it may call it once more. The
  // frame answers both messages, the one for hiding and the one for coming back, yet a frame
  // already called isn't called twice.
  place(views, "document");
  await vi.waitFor(() => expect(call).toHaveBeenCalledTimes(2));

  // Who writes a message goes on.
  place(views, "document", false);
  message.focus();
  const asked = vi.fn();
  // PageViews listened earlier, so it has judged an answer of the frame before this hears it.
  addEventListener("message", asked);
  place(views, "document");
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  expect(call).toHaveBeenCalledTimes(2);
  removeEventListener("message", asked);
  views.close({ kind: "closeView", view: "document" });
  panel.remove();
  message.remove();
});

/** A window has one of each, which hear its keys for good. */
const call = vi.fn();
const report = vi.fn();
const views = new PageViews(call);
const keys = new PageKeys(report, undefined, views);
const chord = { key: "F", ctrl: true, alt: false, shift: false, meta: false };
keys.watched = { kind: "watchKeys", keys: [], blocked: [], find: [chord] };

test("words that are looked for in a file on its way wait for its viewer, and no other hears them", async () => {
  const panel = openPanel();
  const placeOf = (slot: string) => `<i ${AWAITS_VIEW}="viewer" ${VIEW_SLOT}="${slot}">Loading</i>`;
  panel.innerHTML = placeOf("before");
  const open = (view: string) => {
    views.open({ ...looks, kind: "openView", view, slot: view, url: "about:blank" });
    place(views, view);
  };
  open("before");
  // Ready, visible and in the same spot, this view would take the keys below if its slot were
  // still in the page.
  views.ready({ kind: "viewReady", view: "before" });
  // The page shows another file by now, and the host hasn't hidden the view of the last one.
  panel.innerHTML = placeOf("next");
  panel.focus();
  await userEvent.keyboard("{Control>}f{/Control}oakk{Backspace}");
  open("next");
  expect(call).not.toHaveBeenCalled();
  // The keys are queued, the frame is placed and the focus is around it: readiness was the last
  // thing lacking.
  views.ready({ kind: "viewReady", view: "next" });
  expect(call).toHaveBeenCalledExactlyOnceWith("next");
  await userEvent.keyboard("s");
  const menu = document.createElement("p");
  // It covers the middle of the frame, so the view no longer counts as what the focus is around,
  // and the arrow is missing from the queue below.
  menu.style.cssText = `${panel.style.cssText}; z-index: 50`;
  document.body.append(menu);
  const heard = vi.fn();
  panel.addEventListener("keydown", heard);
  await userEvent.keyboard("{ArrowDown}");
  expect(heard).toHaveBeenCalled();
  menu.remove();
  // Not awaited yet: with the focus still on the panel, takeKeys waits for a blur, which has to
  // come after it began to listen.
  const taken = views.takeKeys("next");
  dispatchEvent(new Event("blur"));
  const words = ["f", "o", "a", "k", "k", "Backspace", "s"];
  expect((await taken).map(({ key }) => key)).toEqual(words);
  for (const view of ["before", "next"]) views.close({ kind: "closeView", view });
  panel.remove();
});

test("a PDF on its way is searched once it has been read", async () => {
  const panel = openPanel();
  panel.innerHTML = `<i ${AWAITS_VIEW}="browser" ${VIEW_SLOT}="pdf">Loading</i>`;
  call.mockClear();
  panel.focus();
  await userEvent.keyboard("{Control>}f{/Control}oak");
  const url = "about:blank";
  views.open({ ...looks, content: "pdf", kind: "openView", view: "pdf", slot: "pdf", url });
  place(views, "pdf");
  // One search waits already, so this chord adds no second "f" to the queue.
  await userEvent.keyboard("{Control>}f{/Control}");
  expect(call).not.toHaveBeenCalled();
  views.ready({ kind: "viewReady", view: "pdf" });
  expect(call).toHaveBeenCalledExactlyOnceWith("pdf");
  expect(report).not.toHaveBeenCalledWith({ kind: "search" });
  const taken = views.takeKeys("pdf");
  dispatchEvent(new Event("blur"));
  // What was typed for the search bar is no business of the file's.
  expect((await taken).map(({ key }) => key)).toEqual(["f"]);
  // The queue has been handed over and the PDF is ready, so the same chord is now reported as a
  // search.
  await userEvent.keyboard("{Control>}f{/Control}");
  expect(report).toHaveBeenCalledWith({ kind: "search" });
  views.close({ kind: "closeView", view: "pdf" });
  panel.remove();
});
