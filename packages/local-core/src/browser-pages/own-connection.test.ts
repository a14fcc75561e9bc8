/*
 * Opens real connections and ports on this machine and checks whom the system's tables name as
 * their owner. Both tests need Linux, and the first also the right to start programs under other
 * accounts.
 */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import { expect, test } from "vitest";
import { isOwnConnection, isTrustedPort } from "./own-connection.ts";

const listen =
  'const it = require("net").createServer().listen(0, "127.0.0.1", () => console.log(it.address().port))';

/** Only the system's own account can, and only where others may run this program. */
const canActAsOthers =
  process.platform === "linux" &&
  process.getuid?.() === 0 &&
  spawnSync(process.execPath, ["--version"], { uid: 54_321, cwd: "/" }).status === 0;

// 54321 is neither below 1000 nor our own number, 321 is below it, and 0 is our own, as
// canActAsOthers requires.
test.runIf(canActAsOthers).each([
  ["somebody else", 54_321, false],
  ["a service", 321, true],
  ["this person", 0, true],
])("a port of %s", async (_name, uid, isTrusted) => {
  const program = spawn(process.execPath, ["-e", listen], { uid, cwd: "/" });
  try {
    // The port is printed only once it is open, so it is in the table by now.
    const [port] = await once(program.stdout, "data");
    expect(isTrustedPort(Number(port))).toBe(isTrusted);
  } finally {
    program.kill();
  }
});

test.runIf(process.platform === "linux")(
  "whoever comes from another address isn't this person, even from the same port",
  async () => {
    const server = createServer();
    await once(server.listen(0, "127.0.0.1"), "listening");
    const { port } = server.address() as AddressInfo;
    // Callers wait for one connection before starting the next, so each socket belongs to its
    // client.
    const come = async (localAddress: string, localPort?: number) => {
      const client = connect({ port, host: "127.0.0.1", localAddress, localPort });
      const [socket]: Socket[] = await once(server, "connection");
      return { client, socket: socket as Socket };
    };
    const own = await come("127.0.0.1");
    // The same port number is free again at another loopback address.
    const other = await come("127.0.0.2", own.client.localPort);
    expect(isOwnConnection(own.socket)).toBe(true);
    expect(isOwnConnection(other.socket)).toBe(false);
    // An open connection would keep the server from closing.
    for (const { client } of [own, other]) client.destroy();
    server.close();
  },
);
