// What the core must know of the machine: sleep, focus and the network.

import type { WindowHost } from "../../platform/host.ts";
import type { CoreHost } from "../core/core-host.ts";

const POLL_MS = 5000;
const BLUR_MS = 50;

export function forwardSystemChanges(
  { app, windows, system }: Pick<WindowHost, "app" | "windows" | "system">,
  core: CoreHost,
): void {
  system.onSleep((isAsleep) => core.powerChanged(!isAsleep));
  app.onWindowFocus(() => core.foregrounded());
  if (app.os === "macos") tellWhetherActive({ app, windows }, core);

  const networkSignature = () => system.networkAddresses().sort().join(",");
  // The core takes it for granted that there is a network.
  let last = networkSignature() || undefined;
  setInterval(() => {
    const current = networkSignature();
    if (current === last) return;
    last = current;
    core.networkChanged(current !== "");
  }, POLL_MS).unref();
}

function tellWhetherActive(
  { app, windows }: Pick<WindowHost, "app" | "windows">,
  core: Pick<CoreHost, "appActive">,
): void {
  let isActive = false;
  const look = () => {
    if ((windows.focused() !== null) === isActive) return;
    isActive = !isActive;
    core.appActive(isActive);
  };
  app.onWindowFocus(look);
  // The focus may only go to another window of ours.
  app.onWindowBlur(() => setTimeout(look, BLUR_MS).unref());
}
