// Tests put this between applications and their service: a line that is slow, stumbles over
// some of what it carries, falls silent, and breaks.

import type { AddressInfo } from "node:net";
import { connect, createServer, type Server, type Socket } from "node:net";
import { setTimeout as pause } from "node:timers/promises";

export interface LineTrouble {
  /** The line holds up what is said for so long, each way. */
  readonly delayMs: number;
  /** How much of it is lost and said again, which holds up all that follows. */
  readonly lost: number;
  /** What one connection gets through, each way. */
  readonly bytesPerSecond?: number;
}

const AGAIN_MS = 400;
const STEPS_PER_SECOND = 10;

export class BadLine {
  readonly #sockets = new Set<Socket>();
  #bytes = 0;
  #isBack = Promise.resolve();

  readonly #server: Server;

  private constructor(server: Server) {
    this.#server = server;
  }

  static async to(port: number, trouble: LineTrouble): Promise<BadLine> {
    const server = createServer(async (near) => {
      near.on("error", () => undefined);
      await line.#isBack;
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

  #carry(from: Socket, to: Socket, { delayMs, lost, bytesPerSecond }: LineTrouble): void {
    this.#sockets.add(from);
    const step = bytesPerSecond && Math.ceil(bytesPerSecond / STEPS_PER_SECOND);
    let last = Promise.resolve();
    from.on("data", (bytes) => {
      this.#bytes += bytes.length;
      const due = Date.now() + delayMs + (Math.random() < lost ? AGAIN_MS : 0);
      // However long one piece takes, none overtakes another.
      last = last
        .then(() => pause(due - Date.now()))
        .then(async () => {
          for (let at = 0; at < bytes.length && to.writable; at += step ?? bytes.length) {
            to.write(bytes.subarray(at, step && at + step));
            if (step) await pause(1000 / STEPS_PER_SECOND);
          }
          from.resume();
        });
      if (step) from.pause();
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

  /** Neither side is told. What connects meanwhile gets through later, and all before never again. */
  fallSilent(ms: number): void {
    this.#isBack = pause(ms);
    for (const socket of this.#sockets)
      socket.removeAllListeners("data").removeAllListeners("close");
  }

  cut(): void {
    for (const socket of this.#sockets) socket.destroy();
  }

  close(): void {
    this.#server.close();
    this.cut();
  }
}
