import { WANTS_FOCUS } from "@orvane/protocol/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PageViews } from "./views.ts";

const html = `<script>
  addEventListener("message", () => parent.postMessage("has the keys", "*"));
  parent.postMessage(${JSON.stringify(WANTS_FOCUS)}, "*");
</script>`;
const order = { view: "document", background: "", isSandboxed: false } as const;
const bounds = { x: 100, y: 0, width: 200, height: 200 };

const panel = document.createElement("p");
const told = vi.fn();
const hear = ({ data }: MessageEvent) => told(data);

beforeEach(() => {
  panel.textContent = "around the view";
  panel.tabIndex = -1;
  panel.style.cssText = "position: fixed; inset: 0 auto auto 90px; width: 220px; height: 220px";
  document.body.append(panel);
  addEventListener("message", hear);
});
afterEach(() => {
  removeEventListener("message", hear);
  panel.remove();
  getSelection()?.removeAllRanges();
});

function openView(): PageViews {
  const views = new PageViews();
  const url = URL.createObjectURL(new Blob([html], { type: "text/html" }));
  views.open({ ...order, kind: "openView", url });
  views.place({ kind: "placeView", view: "document", bounds });
  return views;
}

const hasKeys = () => vi.waitFor(() => expect(told).toHaveBeenCalledWith("has the keys"));

test("a view gets the keys of whoever opened it, and again when it comes back", async () => {
  panel.focus();
  const views = openView();
  await hasKeys();
  views.place({ kind: "placeView", view: "document", bounds: null });
  told.mockClear();
  panel.focus();
  views.place({ kind: "placeView", view: "document", bounds });
  await hasKeys();
  expect(document.activeElement?.matches("html > div")).toBe(true);
  views.close({ kind: "closeView", view: "document" });
});

test("whoever has marked text meanwhile can copy it", async () => {
  getSelection()?.selectAllChildren(panel);
  told.mockClear();
  const views = openView();
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(WANTS_FOCUS));
  expect(document.activeElement).toBe(document.body);
  views.close({ kind: "closeView", view: "document" });
});
