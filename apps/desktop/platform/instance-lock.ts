// One running application for each user-data directory. The first start listens
// on a socket there; each later one hands over its link and ends. A socket that
// nobody answers was left by a start that was killed.

import { createHash } from "node:crypto";
import { chmodSync, lstatSync, mkdirSync, rmSync, statSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Enough for any link; whatever sends more is no start of ours. */
const MESSAGE_LIMIT = 64 * 1024;
/** The system's own limit for the address of a socket is 104 to 108 bytes. */
const ADDRESS_LIMIT = 100;

export async function takeInstanceLock(
  userDataDir: string,
  argv: readonly string[],
  onOther: (argv: readonly string[]) => void,
): Promise<boolean> {
  const address = socketAddress(userDataDir);
  for (let attempt = 0; attempt < 5; attempt += 1) {
    const found = bornAt(address);
    if (await listen(address, onOther)) return true;
    if (await handOver(address, argv)) return false;
    // Of several starts at once, another may have put its own socket there meanwhile.
    if (found !== undefined && bornAt(address) === found) rmSync(address, { force: true });
  }
  return false;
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
  const folder = join(tmpdir(), `orvane-${process.getuid?.() ?? ""}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // Anybody can make folders there, and would get the links that later starts hand over.
  const { uid, mode } = lstatSync(folder);
  if (uid !== process.getuid?.() || (mode & 0o077) !== 0)
    throw new Error(`${folder} is open to others. Remove it to start the application.`);
  return join(folder, `${name}.sock`);
}

function listen(address: string, onOther: (argv: readonly string[]) => void): Promise<boolean> {
  const server = createServer((socket) => {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("error", () => socket.destroy());
    socket.on("data", (chunk: string) => {
      text += chunk;
      if (text.length > MESSAGE_LIMIT) socket.destroy();
    });
    socket.on("end", () => {
      const argv = readArguments(text);
      if (argv) onOther(argv);
      socket.end();
    });
  });
  // The lock alone keeps no process alive.
  server.unref();
  return new Promise((resolve, reject) => {
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(false);
      else reject(error);
    });
    server.listen(address, () => {
      if (process.platform !== "win32") chmodSync(address, 0o600);
      resolve(true);
    });
  });
}

function readArguments(text: string): string[] | undefined {
  try {
    const argv: unknown = JSON.parse(text);
    return Array.isArray(argv)
      ? argv.filter((argument) => typeof argument === "string")
      : undefined;
  } catch {
    return undefined;
  }
}

function handOver(address: string, argv: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end(JSON.stringify(argv)));
    socket.on("error", () => resolve(false));
    socket.on("close", (failed) => resolve(!failed));
  });
}
