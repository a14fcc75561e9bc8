// What the core must know of the machine: sleep, focus and the network.

import type { WindowHost } from "../../platform/host.ts";
import type { CoreHost } from "../core/core-host.ts";

const POLL_MS = 5000;
const BLUR_MS = 50;

export function forwardSystemChanges(
  { app, windows, system }: Pick<WindowHost, "app" | "windows" | "system">,
  core: CoreHost,
): void {
  system.onSuspend(() => core.powerChanged(false));
  system.onResume(() => core.powerChanged(true));
  app.onWindowFocus(() => core.foregrounded());
  if (app.os === "macos") tellWhetherActive({ app, windows }, core);

  const networkSignature = () =>
    system
      .networkAddresses()
      .map(({ name, address }) => `${name}=${address}`)
      .sort()
      .join(",");
  let last = { online: true, signature: networkSignature() };
  setInterval(() => {
    const current = { online: system.online(), signature: networkSignature() };
    if (current.online === last.online && current.signature === last.signature) return;
    last = current;
    core.networkChanged(current.online);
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
