// The portal of a Linux desktop: dialogs and services for programs of any kind. It
// answers a question by a signal, once the person has made up their mind.

import { randomUUID } from "node:crypto";
import type { MessageBus } from "./message-bus.ts";

const portal = {
  destination: "org.freedesktop.portal.Desktop",
  path: "/org/freedesktop/portal/desktop",
} as const;

const DECLINED = 1;

export type Options = readonly (readonly [
  name: string,
  value: readonly [type: string, value: unknown],
])[];

type Results = readonly (readonly [name: string, value: unknown])[];

export interface PortalQuestion {
  /** The name of the service, after "org.freedesktop.portal.". */
  readonly service: string;
  readonly member: string;
  readonly signature: string;
  /** The portal knows by these options which question it answers. */
  body(options: Options): readonly unknown[];
}

export class Portal {
  /** The questions that are open, by their tokens. */
  readonly #asked = new Map<string, (code: unknown, results: Results) => void>();
  #joined: Promise<string | undefined> | undefined;

  readonly #bus: MessageBus;
  /** The name of our desktop entry, by which the desktop knows us. */
  readonly #applicationId: () => string;

  constructor(bus: MessageBus, applicationId: () => string) {
    this.#bus = bus;
    this.#applicationId = applicationId;
  }

  /**
   * Undefined when the person declines. GNOME calls its own answer about keys a failure, and gives
   * them: what stands in an answer counts.
   */
  async ask(question: PortalQuestion): Promise<ReadonlyMap<string, unknown> | undefined> {
    await this.join();
    const { variantValue } = await import("dbus-native");
    const { service, member, signature, body } = question;
    const token = portalToken();
    try {
      return await new Promise((resolve, reject) => {
        this.#asked.set(token, (code, results) => {
          const answer = new Map(results.map(([name, value]) => [name, variantValue(value)]));
          resolve(code === DECLINED ? undefined : answer);
        });
        const name = `org.freedesktop.portal.${service}`;
        const call = { ...portal, interface: name, member, signature };
        this.#bus.call({ ...call, body: body([["handle_token", ["s", token]]]) }).catch(reject);
      });
    } finally {
      this.#asked.delete(token);
    }
  }

  /** The name by which the portal knows us, if it has heard of it. */
  join(): Promise<string | undefined> {
    this.#joined ??= this.#join();
    return this.#joined;
  }

  closeSession(path: string): Promise<unknown> {
    const session = { path, interface: "org.freedesktop.portal.Session", member: "Close" };
    const closed = this.#bus.call({ ...session, destination: portal.destination });
    return closed.catch(() => undefined);
  }

  async #join(): Promise<string | undefined> {
    // Answers come from an object that is named after the question's token.
    const answers = { interface: "org.freedesktop.portal.Request", member: "Response" };
    this.#bus.on(answers, ({ path = "", body = [] }) =>
      this.#asked.get(path.split("/").at(-1) ?? "")?.(body[0], body[1] as Results),
    );
    // Programs outside a sandbox say who they are. Older portals find that out themselves.
    const id = this.#applicationId();
    const registered = this.#bus.call({
      ...portal,
      interface: "org.freedesktop.host.portal.Registry",
      member: "Register",
      signature: "sa{sv}",
      body: [id, []],
    });
    return registered.then(
      () => id,
      () => undefined,
    );
  }
}

function portalToken(): string {
  return `orvane_${randomUUID().replaceAll("-", "")}`;
}
