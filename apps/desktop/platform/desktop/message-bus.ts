// The message bus of a Linux desktop, joined when it is first needed.

import { existsSync } from "node:fs";
import { Signal } from "@orvane/protocol/signal";
import type { MessageBus as Bus, DefinedInterface, Message } from "dbus-native";
import type { Off } from "../host.ts";

export interface BusCall {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  readonly signature?: string;
  readonly body?: readonly unknown[];
  readonly flags?: number;
}

/**
 * Shares one connection among calls, listeners and offered objects; whichever comes first opens
 * it.
 */
export class MessageBus {
  #joined: Promise<Bus> | undefined;
  /**
   * Belongs to this object and not to a connection, so callbacks stay attached when a later
   * connection replaces one that ended.
   */
  readonly #heard = new Signal<[Message]>();

  readonly #address: string;

  constructor(address: string) {
    this.#address = address;
  }

  /**
   * Prefers the address from the environment, then the socket in XDG_RUNTIME_DIR if it exists;
   * undefined means that neither was found.
   */
  static ofSession(): MessageBus | undefined {
    const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
    if (DBUS_SESSION_BUS_ADDRESS) return new MessageBus(DBUS_SESSION_BUS_ADDRESS);
    const socket = XDG_RUNTIME_DIR && `${XDG_RUNTIME_DIR}/bus`;
    return socket && existsSync(socket) ? new MessageBus(`unix:path=${socket}`) : undefined;
  }

  static ofSystem(): MessageBus | undefined {
    const socket = "/run/dbus/system_bus_socket";
    return existsSync(socket) ? new MessageBus(`unix:path=${socket}`) : undefined;
  }

  async call(call: BusCall): Promise<unknown> {
    const { body = [], ...rest } = call;
    return (await this.#join()).invoke({ ...rest, body: [...body] });
  }

  /** Signals of one interface, whoever sends them. */
  on(
    from: { readonly interface: string; readonly member?: string },
    callback: (message: Message) => void,
  ): Off {
    const member = from.member ? `,member='${from.member}'` : "";
    // Not awaited, so the caller gets its Off at once, and a failure to join is logged instead of
    // thrown.
    this.#join()
      .then((bus) => bus.addMatch(`type='signal',interface='${from.interface}'${member}`))
      .catch((error) => console.warn(`[Desktop] no news from ${from.interface}:`, error));
    return this.#heard.on((message) => {
      // Messages for all listeners arrive over the same connection, so each one has to pick out
      // its own again.
      const isMeant =
        message.interface === from.interface && (!from.member || message.member === from.member);
      if (isMeant) callback(message);
    });
  }

  async offer(path: string, object: DefinedInterface): Promise<Off> {
    const offered = await (await this.#join()).export(path, object);
    return () => void offered.remove().catch(() => undefined);
  }

  async leave(): Promise<void> {
    // Reads the field instead of calling #join, so leaving a bus that was never joined opens
    // nothing.
    await (await this.#joined)?.close();
  }

  #join(): Promise<Bus> {
    // Keeps the promise, not its result, so callers that arrive while it is still connecting share
    // that attempt.
    this.#joined ??= this.#connect();
    return this.#joined;
  }

  async #connect(): Promise<Bus> {
    const { default: dbus } = await import("dbus-native");
    const bus = dbus.createClient({ busAddress: this.#address });
    // Node throws an emitter's "error" event when nobody listens for it.
    bus.connection.on("error", (error: Error) =>
      console.warn("[Desktop] the message bus:", error.message),
    );
    bus.connection.on("message", (message: Message) => this.#heard.fire(message));
    bus.connection.on("end", () => {
      // Lets the next #join connect afresh instead of handing out the ended connection.
      this.#joined = undefined;
    });
    return bus;
  }
}
