// The desktop around our windows, by system. What a system doesn't offer to a
// program like ours is absent here, and says so.

import type { GlobalKeys, Notices, Rect, SaveOptions, Tray } from "../host.ts";
import { BusNotices } from "./bus-notices.ts";
import { busSession } from "./bus-session.ts";
import { BusTray } from "./bus-tray.ts";
import { clockSession, type SessionEvents } from "./clock-session.ts";
import { MessageBus } from "./message-bus.ts";
import { Portal } from "./portal.ts";
import { choosePlace } from "./portal-files.ts";
import { PortalKeys } from "./portal-keys.ts";
import { hasScreenReader } from "./screen-reader.ts";
import { scriptTray } from "./script-tray.ts";
import { X11Keys } from "./x11-keys.ts";

export interface DesktopServices {
  /** Absent where only the browser can show any. */
  readonly notices: Notices | undefined;
  /**
   * Wayland lets a window come forward only for something that the person did elsewhere. While we
   * answer such a click, this is what the browser has to show for it.
   */
  readonly leave: () => string | undefined;
  readonly tray: Tray;
  /** Absent where only the browser can hold any. */
  readonly globalKeys: GlobalKeys | undefined;
  readonly session: SessionEvents;
  /** Elsewhere than on Linux the browser knows by itself. */
  readonly hasScreenReader: () => Promise<boolean>;
  /** Asks for a place to save a file in; null when the person cancels. */
  readonly choosePlace: ((options: SaveOptions) => Promise<string | null>) | undefined;
}

export interface Applicant {
  /** The name of its entry among the desktop's programs. */
  readonly id: string;
  readonly name: string;
  /** The path of its picture. */
  readonly icon: string;
}

/** `onPlace` hears where the person is, in pixels of the screen, ahead of a chord from there. */
export function desktopServices(
  application: () => Applicant,
  onPlace: (place: Rect) => void,
): DesktopServices {
  const { DISPLAY, WAYLAND_DISPLAY, XDG_SESSION_TYPE } = process.env;
  const isLinux = process.platform === "linux";
  const bus = isLinux ? MessageBus.ofSession() : undefined;
  const applicationName = () => application().name;
  const portal = bus && new Portal(bus, () => application().id);
  // X11 hears only keys meant for its own windows under Wayland.
  const isWayland = WAYLAND_DISPLAY || XDG_SESSION_TYPE === "wayland";
  const keys = isWayland
    ? portal && new PortalKeys(bus, portal, applicationName)
    : DISPLAY && new X11Keys(onPlace);
  const notices = bus && new BusNotices(bus, application);
  return {
    notices,
    leave: () => notices?.leave,
    tray: bus ? new BusTray(bus, application) : scriptTray(),
    globalKeys: isLinux ? keys || noKeys : undefined,
    choosePlace:
      portal && ((options) => choosePlace(portal, { title: applicationName(), ...options })),
    hasScreenReader: async () => bus !== undefined && hasScreenReader(bus),
    session: isLinux ? busSession(bus, MessageBus.ofSystem()) : clockSession,
  };
}

const noKeys: GlobalKeys = {
  register: async () => false,
  unregister: () => undefined,
  unregisterAll: () => undefined,
};
