// System-wide keys under Wayland, where only the desktop itself hears all keys. It may ask
// the person, who can choose another chord there. One chord is ours at a time: its session
// has the application's name, by which KDE lists it, and finds again what was chosen.

import { parseAccelerator } from "../accelerators.ts";
import type { GlobalKeys } from "../host.ts";
import { keyName } from "./key-name.ts";
import type { MessageBus } from "./message-bus.ts";
import type { Options, Portal } from "./portal.ts";

const service = "GlobalShortcuts";

interface Shortcut {
  readonly session: string;
  readonly pressed: () => void;
}

export class PortalKeys implements GlobalKeys {
  readonly #shortcuts = new Map<string, Shortcut>();
  #listens = false;
  /** The name of a session is free again by then. */
  #closed: Promise<unknown> = Promise.resolve();

  readonly #bus: MessageBus;
  readonly #portal: Portal;
  readonly #applicationName: () => string;

  constructor(bus: MessageBus, portal: Portal, applicationName: () => string) {
    this.#bus = bus;
    this.#portal = portal;
    this.#applicationName = applicationName;
  }

  async register(accelerator: string, pressed: () => void, purpose: string): Promise<boolean> {
    this.#listen();
    const token = this.#applicationName().replace(/\W/g, "_");
    const wanted: Options = [
      ["description", ["s", purpose]],
      ["preferred_trigger", ["s", trigger(accelerator)]],
    ];
    const shortcuts = [[accelerator, wanted]];
    await this.#closed;
    try {
      const created = await this.#portal.ask({
        service,
        member: "CreateSession",
        signature: "a{sv}",
        body: (options) => [
          [
            ...options,
            ["session_handle_token", ["s", token]],
            // KDE 5 wants to hear of them here: to bind them opens its settings, and nothing else.
            ["shortcuts", ["a(sa{sv})", shortcuts]],
          ],
        ],
      });
      if (!created) return false;
      const session = String(created.get("session_handle"));
      this.#shortcuts.set(accelerator, { session, pressed });
      const bound = created.has("shortcuts")
        ? created
        : await this.#portal.ask({
            service,
            member: "BindShortcuts",
            signature: "oa(sa{sv})sa{sv}",
            body: (options) => [session, shortcuts, "", options],
          });
      if (await isGiven(bound?.get("shortcuts"))) return true;
    } catch (error) {
      console.warn("[Desktop] no system-wide keys:", error);
    }
    this.unregister(accelerator);
    return false;
  }

  unregister(accelerator: string): void {
    const shortcut = this.#shortcuts.get(accelerator);
    this.#shortcuts.delete(accelerator);
    if (shortcut) this.#closed = this.#portal.closeSession(shortcut.session);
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

/** A chord that another program has is listed, too, but nothing triggers it. */
async function isGiven(shortcuts: unknown): Promise<boolean> {
  if (!Array.isArray(shortcuts) || shortcuts.length === 0) return false;
  const { variantValue } = await import("dbus-native");
  const [[, about]] = shortcuts;
  const given = new Map<string, unknown>(about).get("trigger_description");
  return given === undefined || variantValue(given) !== "";
}

function trigger(accelerator: string): string {
  const { key, ctrl, alt, shift, meta } = parseAccelerator(accelerator, "linux");
  const names = [ctrl && "CTRL", alt && "ALT", shift && "SHIFT", meta && "LOGO", keyName(key)];
  return names.filter(Boolean).join("+");
}
