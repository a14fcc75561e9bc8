/*
 * Mounts the workbench without window.orvane and checks which key presses the page handles itself.
 * The press helper dispatches a cancelable keydown on window and inverts the result: dispatchEvent
 * returns false once preventDefault was called, so true from press means that the page took the
 * key.
 */
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import "../../design/styles.css";
import { CoreProvider } from "../../data/core-provider.tsx";
import { WorkbenchStoreProvider } from "../../data/store/workbench-store.tsx";
import { TooltipProvider } from "../../design/tooltip.tsx";
import { orchardCore } from "../../dev/orchard.ts";
import { MainWorkbench } from "../main-workbench.tsx";

test("Where no menu owns them, the page hears the keys itself", async () => {
  // Goes before the render, so that no component finds the bridge when it mounts.
  delete window.orvane;
  const core = orchardCore();
  const container = document.body.appendChild(document.createElement("div"));
  container.id = "root";
  const root = createRoot(container);
  root.render(
    <CoreProvider transport={core.bridge}>
      <TooltipProvider>
        <WorkbenchStoreProvider initialWorkspaceId="w1">
          <MainWorkbench />
        </WorkbenchStoreProvider>
      </TooltipProvider>
    </CoreProvider>,
  );
  /** Whether the page took the key. */
  const press = (key: string, modifiers: KeyboardEventInit) =>
    !window.dispatchEvent(new KeyboardEvent("keydown", { key, cancelable: true, ...modifiers }));
  const shown = (text: string) => expect.element(page.getByText(text)).toBeVisible();

  await shown("Fern was here");
  expect(press("ArrowDown", { altKey: true })).toBe(true);
  await shown("Moss was here");
  // The chord that has just moved from Fern to Moss is left alone while an input method is
  // composing.
  expect(press("ArrowDown", { altKey: true, isComposing: true })).toBe(false);
  expect(press("3", { ctrlKey: true })).toBe(false);
  expect(press("2", { ctrlKey: true })).toBe(true);
  await shown("Wren was here");
  expect(press("k", { ctrlKey: true })).toBe(true);
  await expect.element(page.getByRole("combobox", { name: "Command palette" })).toHaveFocus();
  // The root was created by hand here, so it is unmounted before its container leaves the
  // document.
  root.unmount();
  container.remove();
});
