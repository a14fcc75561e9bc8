// What keeps a service from starting and whoever starts it can mend, in a sentence.

import { isDiskFull } from "@orvane/local-core/failure";
import type { ServiceOptions } from "./options.ts";

/**
 * Gives undefined for an error it has no sentence for, so the caller has to report that one
 * itself.
 */
export function reasonOf(
  error: unknown,
  { dataDir, host, port }: Pick<ServiceOptions, "dataDir" | "host" | "port">,
): string | undefined {
  const { code = "", syscall, message } = error as NodeJS.ErrnoException;
  if (code === "STORE_IN_USE") return message;
  // This comes before the test for folders because EACCES can mean both: from listen it is about
  // the port, from anything else about the data folder.
  if (syscall === "listen" || syscall === "getaddrinfo") {
    if (code === "EADDRINUSE") return `${host}:${port} is in use: choose another with --address`;
    if (code === "EACCES")
      return `Port ${port} is kept for root: choose one from 1024 on with --address`;
    return `This computer has no address ${host}: choose another with --address`;
  }
  if (isDiskFull(error)) return `The disk of ${dataDir} is full: make some room, then start again`;
  // SQLite's codes may carry an ending, as in SQLITE_READONLY_DIRECTORY, which \w* lets through.
  if (/^(?:EACCES|EPERM|EROFS|EEXIST|ENOTDIR|SQLITE_(?:READONLY|CANTOPEN|PERM)\w*)$/.test(code))
    return `Can't write to ${dataDir}: choose another folder, or have it made for you`;
  return undefined;
}
