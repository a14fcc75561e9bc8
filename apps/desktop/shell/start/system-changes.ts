// What the core must know of the machine: sleep, focus and the network.

import type { WindowHost } from "../../platform/host.ts";
import type { CoreHost } from "../core/core-host.ts";

const POLL_MS = 5000;

export function forwardSystemChanges(
  { app, system }: Pick<WindowHost, "app" | "system">,
  core: CoreHost,
): void {
  system.onSuspend(() => core.powerChanged(false));
  system.onResume(() => core.powerChanged(true));
  app.onWindowFocus(() => core.foregrounded());

  const networkSignature = () =>
    system
      .networkInterfaces()
      .filter(({ internal }) => !internal)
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
