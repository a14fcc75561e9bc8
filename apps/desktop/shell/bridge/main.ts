// Runs in every workbench page before the page's own scripts.

import { connectBridgeHost } from "../../platform/page/bridge-host.ts";
import { createDesktopBridge } from "./desktop-bridge.ts";
import { keepTypedEarly } from "./typed-early.ts";

Object.defineProperty(window, "orvane", {
  value: { ...createDesktopBridge(connectBridgeHost()), takeTypedEarly: keepTypedEarly() },
  enumerable: true,
});
