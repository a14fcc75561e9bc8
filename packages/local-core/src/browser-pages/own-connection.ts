// Whether the other end of a connection on this machine is the same person's. The
// page's address stands in the list of processes, where everybody can read it.

import { readFileSync } from "node:fs";
import type { Socket } from "node:net";

/** Only Linux tells; elsewhere others don't see the addresses that a browser opens. */
export function isOwnConnection({ remotePort = 0, localPort = 0 }: Socket): boolean {
  if (process.platform !== "linux") return true;
  const end = (port: number) => `0100007F:${port.toString(16).toUpperCase().padStart(4, "0")}`;
  // Some browsers speak to such addresses as to those of the newer kind.
  for (const table of ["/proc/net/tcp", "/proc/net/tcp6"]) {
    for (const line of readTable(table)) {
      const [, local = "", remote = "", , , , , user] = line.trim().split(/\s+/);
      if (local.endsWith(end(remotePort)) && remote.endsWith(end(localPort)))
        return Number(user) === process.getuid?.();
    }
  }
  return false;
}

function readTable(path: string): string[] {
  try {
    return readFileSync(path, "utf8").split("\n");
  } catch {
    return [];
  }
}
