// Connections on which nobody has shown a sign-in yet. They are few, and short: the files
// that a process may hold open are for those who belong here.

import type { IncomingMessage } from "node:http";
import type { Socket } from "node:net";
import { mostOfAll } from "@orvane/local-core/house-rules";

export class Strangers {
  /** Whoever came first stands first. */
  readonly #sockets = new Set<Socket>();

  come(socket: Socket): void {
    socket.once("close", () => this.#sockets.delete(socket));
    this.#wait(socket);
  }

  #wait(socket: Socket): void {
    this.#sockets.add(socket);
    const [first] = this.#sockets;
    if (this.#sockets.size > mostOfAll.strangers) first?.destroy();
  }

  /** What strangers send is soon whole. A known person's file may take its time. */
  ask(request: IncomingMessage): void {
    const { socket } = request;
    this.#wait(socket);
    const timer = setTimeout(() => {
      if (!request.complete && this.#sockets.has(socket)) socket.destroy();
    }, mostOfAll.formMs);
    request.once("close", () => clearTimeout(timer));
  }

  know(socket: Socket): void {
    this.#sockets.delete(socket);
  }
}
