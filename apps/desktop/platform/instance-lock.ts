// One running application for each user-data directory. The first start listens
// on a socket there; each later one hands over its link and ends. A socket that
// nobody opens was left by a start that was killed, and one whose owner doesn't answer
// belongs to an application that hangs: the person, who starts another, has given it up.
// While an application closes, later starts wait, and then go on by themselves. One that
// runs without a display has nothing to show: a start that has one ends it.

import { createHash } from "node:crypto";
import {
  chmodSync,
  lstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { connect, createServer, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Enough for any link. Of what is longer, only that somebody started us again is heard. */
const MESSAGE_LIMIT = 64 * 1024;
/** The system's own limit for the address of a socket is 104 to 108 bytes. */
const ADDRESS_LIMIT = 100;
const ANSWER_MS = 5000;
/** An order to quit may be on its way still when the next start comes: both wait for it. */
const QUIT_COMES_MS = 1500;
/** An application that takes longer to end never will. */
const CLOSING_MS = 15_000;
const LOOK_AGAIN_MS = 30;
/** Each of several starts at once is answered long before. */
const START_MS = 60_000;

export interface InstanceLock {
  /** Later starts wait for our end after this, instead of handing over to us. */
  close(): void;
}

/** What later starts learn of the application that runs. */
export interface Instance {
  /** The folder with the application's program. */
  readonly folder: string;
  readonly hasDisplay: boolean;
}

/** Nothing once another application has taken the arguments. */
export async function takeInstanceLock(
  userDataDir: string,
  argv: readonly string[],
  onOther: (argv: readonly string[]) => void,
  self: Instance = { folder: "", hasDisplay: false },
): Promise<InstanceLock | undefined> {
  const address = socketAddress(userDataDir);
  const ownerFile = join(userDataDir, "instance.pid");
  const instanceFile = join(userDataDir, "instance.json");
  const begin = performance.now();
  let closingSince: number | undefined;
  while (performance.now() - begin < START_MS) {
    const found = bornAt(address);
    const lock = await listen(address, onOther);
    if (lock) {
      writeFileSync(ownerFile, String(process.pid));
      writeFileSync(instanceFile, JSON.stringify({ ...self, processId: process.pid }));
      return lock;
    }
    const owner = readInstance(instanceFile, ownerFile);
    const replaces = self.hasDisplay && owner?.hasDisplay === false;
    // The link is followed here, and nowhere else.
    const answer = await handOver(address, replaces ? [] : argv, () => {
      if (replaces) process.kill(owner.processId, "SIGTERM");
    });
    if (answer === "taken") {
      const isOther = owner !== undefined && owner.folder !== self.folder;
      const place = isOther ? `, from ${owner.folder}. Quit it to start this copy` : "";
      console.log(`Orvane is already running${place}.`);
      return undefined;
    }
    if (answer === "closing") {
      closingSince ??= performance.now();
      if (performance.now() - closingSince < CLOSING_MS) {
        await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
        continue;
      }
    }
    if (answer !== "nobody") endOwner(ownerFile);
    // If there were several starts at once, another may have put its own socket there meanwhile.
    if (found !== undefined && bornAt(address) === found) rmSync(address, { force: true });
  }
  throw new Error(`Nobody answers at ${address}, and it can't be taken over`);
}

/** Pipes of Windows go with their owners. */
function bornAt(address: string): bigint | undefined {
  if (process.platform === "win32") return undefined;
  return statSync(address, { bigint: true, throwIfNoEntry: false })?.ctimeNs;
}

function socketAddress(userDataDir: string): string {
  const name = createHash("sha256").update(userDataDir).digest("hex").slice(0, 24);
  if (process.platform === "win32") return `\\\\.\\pipe\\orvane-${name}`;
  const inside = join(userDataDir, "instance.sock");
  if (Buffer.byteLength(inside) <= ADDRESS_LIMIT) return inside;
  // A folder that stays open has a short name here, whatever its path.
  if (process.platform === "linux")
    return `/proc/self/fd/${openSync(userDataDir, "r")}/instance.sock`;
  const folder = join(tmpdir(), `orvane-${process.getuid?.() ?? ""}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // Anybody can make folders there, and would get the links that later starts hand over.
  const { uid, mode } = lstatSync(folder);
  if (uid !== process.getuid?.() || (mode & 0o077) !== 0)
    throw new Error(`${folder} is open to others. Remove it to start the application.`);
  return join(folder, `${name}.sock`);
}

function listen(
  address: string,
  onOther: (argv: readonly string[]) => void,
): Promise<InstanceLock | undefined> {
  let isClosing = false;
  /** Later starts that have handed over, and would go on by themselves if we ended now. */
  const held = new Set<Socket>();
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("error", () => socket.destroy());
    socket.on("data", (chunk: string) => {
      if (text.length < MESSAGE_LIMIT) text += chunk;
    });
    socket.on("end", () => {
      if (isClosing) {
        socket.end("closing");
        return;
      }
      held.add(socket);
      setTimeout(() => {
        if (held.delete(socket)) socket.end("taken");
      }, QUIT_COMES_MS).unref();
      onOther(readArguments(text));
    });
  });
  // The lock alone keeps no process alive.
  server.unref();
  return new Promise((resolve, reject) => {
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(undefined);
      else reject(error);
    });
    server.listen(address, () => {
      if (process.platform !== "win32") chmodSync(address, 0o600);
      resolve({
        close() {
          isClosing = true;
          for (const socket of held) socket.end("closing");
          held.clear();
        },
      });
    });
  });
}

function readArguments(text: string): string[] {
  try {
    const argv: unknown = JSON.parse(text);
    return Array.isArray(argv) ? argv.filter((argument) => typeof argument === "string") : [];
  } catch {
    return [];
  }
}

type Answer = "taken" | "closing" | "silent" | "nobody";

/** Whoever ends before it has answered took nothing. */
function handOver(
  address: string,
  argv: readonly string[],
  /** It lives, so its number is nobody else's. */
  onReached: () => void,
): Promise<Answer> {
  return new Promise((resolve) => {
    let answer = "";
    const socket = connect(address, () => {
      try {
        onReached();
      } catch (error) {
        console.warn("[Main] the application that runs unseen can't be ended:", error);
      }
      socket.end(JSON.stringify(argv));
    });
    socket.setEncoding("utf8");
    socket.setTimeout(ANSWER_MS, () => {
      resolve("silent");
      socket.destroy();
    });
    socket.on("data", (chunk: string) => {
      answer += chunk;
    });
    socket.on("error", () => resolve("nobody"));
    socket.on("close", () =>
      resolve(answer === "taken" || answer === "closing" ? answer : "nobody"),
    );
  });
}

/** Nothing when the application that runs has left no word of itself. */
function readInstance(
  instanceFile: string,
  ownerFile: string,
): (Instance & { readonly processId: number }) | undefined {
  try {
    const { folder, hasDisplay, processId } = JSON.parse(readFileSync(instanceFile, "utf8"));
    if (processId !== Number(readFileSync(ownerFile, "utf8"))) return undefined;
    return { folder: String(folder), hasDisplay: hasDisplay !== false, processId };
  } catch {
    return undefined;
  }
}

/** Its socket is open, so it lives, and nobody else has its number. */
function endOwner(ownerFile: string): void {
  try {
    process.kill(Number(readFileSync(ownerFile, "utf8")), "SIGKILL");
    console.warn("[Main] the application hung, and was ended for this start");
  } catch (error) {
    console.warn("[Main] the application hangs, and can't be ended:", error);
  }
}
