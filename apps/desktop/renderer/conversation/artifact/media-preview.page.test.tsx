import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { CoreDouble } from "../../dev/core-double.ts";
import { MediaPreview } from "./media-preview.tsx";

test.each([
  ["image", 404, "This file is no longer on this computer."],
  ["image", 416, "This file is empty."],
  ["video", 206, "Cannot preview in Orvane"],
] as const)("a %s that can't be shown says why (%i)", async (kind, status, text) => {
  new CoreDouble({}).install();
  const ask = vi.spyOn(window, "fetch").mockResolvedValue(new Response("x", { status }));
  const container = document.createElement("div");
  document.body.append(container);
  const root = createRoot(container);
  onTestFinished(() => {
    root.unmount();
    container.remove();
    ask.mockRestore();
  });
  const nothing = () => undefined;
  const file = { url: "data:text/plain,nothing", name: "sky" };
  const exits = { onOpenDefaultApp: nothing, onSaveAs: nothing };
  root.render(<MediaPreview {...{ kind, file, ...exits }} />);
  await vi.waitFor(() => expect(container.textContent).toContain(text));
});
