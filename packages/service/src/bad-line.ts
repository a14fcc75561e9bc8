// Tests put this between applications and their service: a line that is slow, stumbles over
// some of what it carries, and breaks.

import type { AddressInfo } from "node:net";
import { connect, createServer, type Server, type Socket } from "node:net";

export interface LineTrouble {
  /** The line holds up what is said for so long, each way. */
  readonly delayMs: number;
  /** How much of it is lost and said again, which holds up all that follows. */
  readonly lost: number;
}

const AGAIN_MS = 400;

export class BadLine {
  readonly #sockets = new Set<Socket>();
  #bytes = 0;

  readonly #server: Server;

  private constructor(server: Server) {
    this.#server = server;
  }

  static async to(port: number, trouble: LineTrouble): Promise<BadLine> {
    const server = createServer((near) => {
      const far = connect(port, "127.0.0.1");
      line.#carry(near, far, trouble);
      line.#carry(far, near, trouble);
    });
    const line = new BadLine(server);
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    return line;
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port;
  }

  #carry(from: Socket, to: Socket, { delayMs, lost }: LineTrouble): void {
    this.#sockets.add(from);
    let last = Promise.resolve();
    from.on("data", (bytes) => {
      this.#bytes += bytes.length;
      const due = Date.now() + delayMs + (Math.random() < lost ? AGAIN_MS : 0);
      // However long one piece takes, none overtakes another.
      last = last
        .then(() => new Promise((resolve) => setTimeout(resolve, due - Date.now())))
        .then(() => void (to.writable && to.write(bytes)));
    });
    from.on("error", () => to.destroy());
    from.on("close", () => {
      this.#sockets.delete(from);
      // What it had said still arrives.
      void last.then(() => to.destroy());
    });
  }

  /** So many more than until now. */
  async carried(bytes: number): Promise<void> {
    const end = this.#bytes + bytes;
    while (this.#bytes < end) await new Promise((resolve) => setTimeout(resolve, 1));
  }

  cut(): void {
    for (const socket of this.#sockets) socket.destroy();
  }

  close(): void {
    this.#server.close();
    this.cut();
  }
}
