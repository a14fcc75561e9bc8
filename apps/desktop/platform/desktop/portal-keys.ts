// System-wide keys under Wayland, where only the desktop itself hears all keys. It asks
// the person, who may choose another chord there. Each chord of ours is a session of its
// own, and ends with it.

import { parseAccelerator } from "../accelerators.ts";
import type { GlobalKeys } from "../host.ts";
import { keyName } from "./key-name.ts";
import type { MessageBus } from "./message-bus.ts";
import { type Options, type Portal, portalToken } from "./portal.ts";

const service = "GlobalShortcuts";

interface Shortcut {
  readonly session: string;
  readonly pressed: () => void;
}

export class PortalKeys implements GlobalKeys {
  readonly #shortcuts = new Map<string, Shortcut>();
  #listens = false;

  readonly #bus: MessageBus;
  readonly #portal: Portal;

  constructor(bus: MessageBus, portal: Portal) {
    this.#bus = bus;
    this.#portal = portal;
  }

  async register(accelerator: string, pressed: () => void, purpose: string): Promise<boolean> {
    this.#listen();
    try {
      const created = await this.#portal.ask({
        service,
        member: "CreateSession",
        signature: "a{sv}",
        body: (options) => [[...options, ["session_handle_token", ["s", portalToken()]]]],
      });
      if (!created) return false;
      const session = String(created.get("session_handle"));
      this.#shortcuts.set(accelerator, { session, pressed });
      const wanted: Options = [
        ["description", ["s", purpose]],
        ["preferred_trigger", ["s", trigger(accelerator)]],
      ];
      const bound = await this.#portal.ask({
        service,
        member: "BindShortcuts",
        signature: "oa(sa{sv})sa{sv}",
        body: (options) => [session, [[accelerator, wanted]], "", options],
      });
      const shortcuts = bound?.get("shortcuts");
      if (Array.isArray(shortcuts) && shortcuts.length > 0) return true;
    } catch (error) {
      console.warn("[Desktop] no system-wide keys:", error);
    }
    this.unregister(accelerator);
    return false;
  }

  unregister(accelerator: string): void {
    const shortcut = this.#shortcuts.get(accelerator);
    this.#shortcuts.delete(accelerator);
    if (shortcut) this.#portal.closeSession(shortcut.session);
  }

  unregisterAll(): void {
    for (const accelerator of [...this.#shortcuts.keys()]) this.unregister(accelerator);
  }

  #listen(): void {
    if (this.#listens) return;
    this.#listens = true;
    const activated = { interface: `org.freedesktop.portal.${service}`, member: "Activated" };
    this.#bus.on(activated, ({ body = [] }) => {
      const [session, accelerator] = body.map(String);
      const shortcut = this.#shortcuts.get(accelerator ?? "");
      if (shortcut?.session === session) shortcut?.pressed();
    });
  }
}

function trigger(accelerator: string): string {
  const { key, ctrl, alt, shift, meta } = parseAccelerator(accelerator, "linux");
  const names = [ctrl && "CTRL", alt && "ALT", shift && "SHIFT", meta && "LOGO", keyName(key)];
  return names.filter(Boolean).join("+");
}
