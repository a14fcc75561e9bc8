// System-wide keys under Wayland, where only the desktop itself hears all keys. Its
// portal asks the person, who may choose another chord there. Each chord of ours is a
// session of its own, and ends with it.

import { randomUUID } from "node:crypto";
import { parseAccelerator } from "../accelerators.ts";
import type { GlobalKeys } from "../host.ts";
import type { MessageBus } from "./message-bus.ts";

const portal = {
  destination: "org.freedesktop.portal.Desktop",
  path: "/org/freedesktop/portal/desktop",
} as const;
const SHORTCUTS = "org.freedesktop.portal.GlobalShortcuts";
const REQUEST = "org.freedesktop.portal.Request";

/** People read before they answer. */
const ANSWER_MS = 120_000;

const keyNames: Readonly<Record<string, string>> = {
  Space: "space",
  ",": "comma",
  ".": "period",
  "/": "slash",
  ";": "semicolon",
  "'": "apostrophe",
  "[": "bracketleft",
  "]": "bracketright",
  "\\": "backslash",
  "-": "minus",
  "=": "equal",
  "`": "grave",
};

type Options = readonly (readonly [name: string, value: readonly [type: string, value: string]])[];
type Results = readonly (readonly [name: string, value: unknown])[];
type Answer = (code: unknown, results: Results) => void;

interface Shortcut {
  readonly session: string;
  readonly pressed: () => void;
}

export class PortalKeys implements GlobalKeys {
  private readonly shortcuts = new Map<string, Shortcut>();
  /** By the token of the question. */
  private readonly asked = new Map<string, Answer>();
  private listening: Promise<unknown> | undefined;

  constructor(
    private readonly bus: MessageBus,
    /** The name of our desktop entry, by which the desktop knows us. */
    private readonly applicationId: () => string,
  ) {}

  async register(accelerator: string, pressed: () => void, purpose: string): Promise<boolean> {
    try {
      this.listening ??= this.listen();
      await this.listening;
      const created = await this.ask("CreateSession", "a{sv}", (answer) => [
        [...answer, ["session_handle_token", ["s", token()]]],
      ]);
      const session = String(created.get("session_handle"));
      this.shortcuts.set(accelerator, { session, pressed });
      const wanted: Options = [
        ["description", ["s", purpose]],
        ["preferred_trigger", ["s", trigger(accelerator)]],
      ];
      const bound = await this.ask("BindShortcuts", "oa(sa{sv})sa{sv}", (answer) => [
        session,
        [[accelerator, wanted]],
        "",
        answer,
      ]);
      const shortcuts = bound.get("shortcuts");
      if (Array.isArray(shortcuts) && shortcuts.length > 0) return true;
    } catch (error) {
      console.warn("[Desktop] no system-wide keys:", error);
    }
    this.unregister(accelerator);
    return false;
  }

  unregister(accelerator: string): void {
    const shortcut = this.shortcuts.get(accelerator);
    this.shortcuts.delete(accelerator);
    if (!shortcut) return;
    const { destination } = portal;
    const session = { path: shortcut.session, interface: "org.freedesktop.portal.Session" };
    this.bus.call({ destination, ...session, member: "Close" }).catch(() => undefined);
  }

  unregisterAll(): void {
    for (const accelerator of [...this.shortcuts.keys()]) this.unregister(accelerator);
  }

  private async listen(): Promise<void> {
    this.bus.on({ interface: SHORTCUTS, member: "Activated" }, ({ body = [] }) => {
      const [session, accelerator] = body.map(String);
      const shortcut = this.shortcuts.get(accelerator ?? "");
      if (shortcut?.session === session) shortcut?.pressed();
    });
    // Answers come from an object that is named after the question's token.
    this.bus.on({ interface: REQUEST, member: "Response" }, ({ path = "", body = [] }) =>
      this.asked.get(path.split("/").at(-1) ?? "")?.(body[0], body[1] as Results),
    );
    // Programs outside a sandbox say who they are. Older portals find that out themselves.
    await this.bus
      .call({
        ...portal,
        interface: "org.freedesktop.host.portal.Registry",
        member: "Register",
        signature: "sa{sv}",
        body: [this.applicationId(), []],
      })
      .catch(() => undefined);
  }

  private async ask(
    member: string,
    signature: string,
    body: (answer: Options) => readonly unknown[],
  ): Promise<ReadonlyMap<string, unknown>> {
    const { variantValue } = await import("dbus-native");
    const name = token();
    try {
      const results = await new Promise<Results>((resolve, reject) => {
        const fail = (reason: string) => reject(new Error(`${member}: ${reason}`));
        setTimeout(fail, ANSWER_MS, "nobody answered").unref();
        this.asked.set(name, (code, given) =>
          code === 0 ? resolve(given) : fail("the person or the desktop declined"),
        );
        const request = body([["handle_token", ["s", name]]]);
        this.bus
          .call({ ...portal, interface: SHORTCUTS, member, signature, body: request })
          .catch(reject);
      });
      return new Map(results.map(([key, value]) => [key, variantValue(value)]));
    } finally {
      this.asked.delete(name);
    }
  }
}

function token(): string {
  return `orvane_${randomUUID().replaceAll("-", "")}`;
}

function trigger(accelerator: string): string {
  const { key, ctrl, alt, shift, meta } = parseAccelerator(accelerator, "linux");
  const isLetter = /^[A-Z]$/.test(key);
  const name = keyNames[key] ?? (isLetter ? key.toLowerCase() : key);
  const names = [ctrl && "CTRL", alt && "ALT", shift && "SHIFT", meta && "LOGO", name];
  return names.filter(Boolean).join("+");
}
