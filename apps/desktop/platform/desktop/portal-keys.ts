// System-wide keys under Wayland, where only the desktop itself hears all keys. It may ask
// the person, who can choose another chord there. One chord is ours at a time: its session
// has the application's name, by which KDE 5 lists it, and finds again what was chosen.

import { chordLabel, parseAccelerator } from "../accelerators.ts";
import type { GlobalKeys } from "../host.ts";
import { tellKde } from "./kde-keys.ts";
import { keyName, keyOfName } from "./key-name.ts";
import type { MessageBus } from "./message-bus.ts";
import type { Options, Portal } from "./portal.ts";

const service = "GlobalShortcuts";

interface Shortcut {
  readonly session: string;
  readonly pressed: () => void;
  readonly onKeys: (accelerator: string) => void;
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

  async register(
    accelerator: string,
    pressed: () => void,
    purpose: string,
    onKeys: (accelerator: string) => void,
  ): Promise<boolean | "declined"> {
    this.#listen();
    const name = this.#applicationName();
    const sessionName = name.replace(/\W/g, "_");
    const wanted: Options = [
      // GNOME doesn't say who asks.
      ["description", ["s", `${name}: ${purpose}`]],
      ["preferred_trigger", ["s", trigger(accelerator)]],
    ];
    const shortcuts = [[accelerator, wanted]];
    await this.#closed;
    let answer: boolean | "declined" = false;
    try {
      const id = await this.#portal.join();
      const owner = [id ?? "", name] as const;
      const forKde = { owner, formerOwner: sessionName, accelerator, purpose };
      const isKnown = id !== undefined && (await tellKde(this.#bus, forKde));
      const created = await this.#portal.ask({
        service,
        member: "CreateSession",
        signature: "a{sv}",
        body: (options) => [
          [
            ...options,
            ["session_handle_token", ["s", sessionName]],
            // KDE 5 wants to hear of them here: to bind them opens its settings, and nothing else.
            ["shortcuts", ["a(sa{sv})", shortcuts]],
          ],
        ],
      });
      if (!created?.has("session_handle")) return false;
      const session = String(created.get("session_handle"));
      this.#shortcuts.set(accelerator, { session, pressed, onKeys });
      const ask = async (member: string, signature: string, more: readonly unknown[]) => {
        const body = (options: Options) => [session, ...more, options];
        return (await this.#portal.ask({ service, member, signature, body }))?.get("shortcuts");
      };
      let given = created.get("shortcuts");
      if (isKnown) {
        given = await ask("ListShortcuts", "oa{sv}", []);
        // The portal has put the file of our entry in the place of our name.
        await tellKde(this.#bus, forKde);
      }
      // Programs of KDE can bring its service to other desktops, whose portal knows nothing of it.
      if (!Array.isArray(given) || given.length === 0)
        given = await ask("BindShortcuts", "oa(sa{sv})sa{sv}", [shortcuts, ""]);
      answer = given === undefined ? "declined" : (await this.#take(given)).has(accelerator);
    } catch (error) {
      console.warn("[Desktop] no system-wide keys:", error);
    }
    if (answer !== true) this.unregister(accelerator);
    return answer;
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
    const from = `org.freedesktop.portal.${service}`;
    this.#bus.on({ interface: from, member: "Activated" }, ({ body = [] }) => {
      const [session, accelerator] = body.map(String);
      const shortcut = this.#shortcuts.get(accelerator ?? "");
      if (shortcut?.session === session) shortcut?.pressed();
    });
    // People can choose others at any time, in the settings of their desktop.
    this.#bus.on(
      { interface: from, member: "ShortcutsChanged" },
      ({ body = [] }) => void this.#take(body[1]),
    );
  }

  /** The chords that are ours. One that another program has is listed, too, but has no keys. */
  async #take(shortcuts: unknown): Promise<ReadonlySet<string>> {
    const { variantValue } = await import("dbus-native");
    const given = new Set<string>();
    for (const [accelerator, about] of shortcuts as readonly [string, [string, unknown][]][]) {
      const keys = variantValue(new Map(about).get("trigger_description"));
      if (keys === "") continue;
      given.add(accelerator);
      const chosen = chordIn(String(keys));
      if (chosen) this.#shortcuts.get(accelerator)?.onKeys(chosen);
    }
    return given;
  }
}

/**
 * The keys in a desktop's own words: "Press <Control><Alt>k" in GNOME, "Ctrl+Alt+K" in KDE.
 * Undefined where these are in another language.
 */
function chordIn(words: string): string | undefined {
  const [, held = "", key = ""] =
    /((?:<\w+>)+)(\w+)/.exec(words) ??
    /^((?:(?:Ctrl|Alt|Shift|Meta)\+)+)(\w+|[!-~])$/.exec(words) ??
    [];
  const names = held.match(/\w+/g);
  return names
    ? chordLabel(parseAccelerator([...names, keyOfName(key)].join("+"), "linux"), "linux")
    : undefined;
}

function trigger(accelerator: string): string {
  const { key, ctrl, alt, shift, meta } = parseAccelerator(accelerator, "linux");
  const names = [ctrl && "CTRL", alt && "ALT", shift && "SHIFT", meta && "LOGO", keyName(key)];
  return names.filter(Boolean).join("+");
}
