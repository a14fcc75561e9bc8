// Runs in every workbench page before the page's own scripts.

import { connectBridgeHost } from "../../platform/page/bridge-host.ts";
import { createDesktopBridge } from "./desktop-bridge.ts";
import { keepTypedEarly } from "./typed-early.ts";

Object.defineProperty(window, "orvane", {
  value: { ...createDesktopBridge(connectBridgeHost()), takeTypedEarly: keepTypedEarly() },
  enumerable: true,
});

// The first of these takes a browser some 30 ms, in which it has nothing else to do: the page's
// program is still on its way.
setTimeout(() => new Intl.DateTimeFormat());
