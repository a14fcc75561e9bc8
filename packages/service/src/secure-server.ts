// The server that others reach directly. Whoever renews its certificate writes the two files anew,
// one after the other, or leads their names to others: new connections get what they say by then.

import { readFileSync, unwatchFile, watchFile } from "node:fs";
import { createServer, type Server, type ServerOptions } from "node:https";

export interface CertificateFiles {
  readonly cert: string;
  readonly key: string;
}

export function createSecureServer(files: CertificateFiles, options: ServerOptions): Server {
  const read = () => ({ cert: readFileSync(files.cert), key: readFileSync(files.key) });
  const server = createServer({ ...read(), ...options });
  const renew = () => {
    try {
      server.setSecureContext(read());
    } catch (error) {
      // The other file may be still to come.
      console.warn("[Service] the certificate stays as it was:", (error as Error).message);
    }
  };
  for (const path of Object.values(files)) {
    watchFile(path, { persistent: false }, renew);
    server.once("close", () => unwatchFile(path, renew));
  }
  return server;
}
