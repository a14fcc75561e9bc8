// The desktop around our windows, by system. What a system doesn't offer to a
// program like ours is absent here, and says so.

import type { GlobalKeys, Notices, Tray } from "../host.ts";
import { BusNotices } from "./bus-notices.ts";
import { BusSession } from "./bus-session.ts";
import { BusTray } from "./bus-tray.ts";
import { clockSession, type SessionEvents } from "./clock-session.ts";
import { MessageBus } from "./message-bus.ts";
import { X11Keys } from "./x11-keys.ts";

export interface DesktopServices {
  readonly notices: Notices;
  readonly tray: Tray;
  readonly globalKeys: GlobalKeys;
  readonly session: SessionEvents;
}

export function desktopServices(applicationName: () => string): DesktopServices {
  const { DISPLAY, XDG_SESSION_TYPE } = process.env;
  const isLinux = process.platform === "linux";
  const bus = isLinux ? MessageBus.ofSession() : undefined;
  // Under Wayland X11 hears only keys meant for its own windows.
  const hasKeys = isLinux && DISPLAY && XDG_SESSION_TYPE !== "wayland";
  return {
    notices: bus ? new BusNotices(bus, applicationName) : noNotices,
    tray: bus ? new BusTray(bus, applicationName) : { create: () => undefined },
    globalKeys: hasKeys ? new X11Keys() : noKeys,
    session: isLinux ? new BusSession(bus, MessageBus.ofSystem()) : clockSession(),
  };
}

const noNotices: Notices = {
  supported: () => false,
  create: () => ({
    show: () => undefined,
    close: () => undefined,
    onClick: () => undefined,
    onClose: () => undefined,
  }),
};

const noKeys: GlobalKeys = {
  register: async () => false,
  unregister: () => undefined,
  unregisterAll: () => undefined,
};
