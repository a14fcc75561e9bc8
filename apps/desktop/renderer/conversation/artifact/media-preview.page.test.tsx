/*
 * Renders the media preview with a file that its element cannot show and checks the sentence that
 * takes its place. The element's own error sets off the probe, the mocked fetch answers that with
 * the row's status, and the status decides the text. The component sits inside the core and store
 * providers, with a double in place of the real core. Clean-up is registered before the first
 * render, so a failing row leaves no fetch mock behind.
 */
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { CoreProvider } from "../../data/core-provider.tsx";
import { WorkbenchStoreProvider } from "../../data/store/workbench-store.tsx";
import { CoreDouble } from "../../dev/core-double.ts";
import { MediaPreview } from "./media-preview.tsx";

test.each([
  ["image", 404, "This file is no longer on this computer."],
  ["image", 416, "This file is empty."],
  ["image", 503, "Can't connect to the network"],
  ["image", 401, "Something went wrong while loading"],
  ["video", 206, "Cannot preview in Orvane"],
] as const)("a %s that can't be shown says why (%i)", async (kind, status, text) => {
  const core = new CoreDouble({}).install();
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
  // Plain text is neither picture nor film, so the element reports an error without a server.
  const file = { url: "data:text/plain,nothing", name: "sky" };
  const exits = { onOpenDefaultApp: nothing, onSaveAs: nothing, onRetry: nothing };
  root.render(
    <CoreProvider transport={core.bridge}>
      <WorkbenchStoreProvider>
        <MediaPreview {...{ kind, file, ...exits }} />
      </WorkbenchStoreProvider>
    </CoreProvider>,
  );
  await vi.waitFor(() => expect(container.textContent).toContain(text));
});
