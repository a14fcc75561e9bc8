// Links that let one person into a service, once: a newcomer, or whoever has the account of an
// address. Whoever runs the service makes them, and people for themselves. Only hashes are kept.

import { createHash, randomBytes } from "node:crypto";

const LINK_MS = 7 * 24 * 60 * 60_000;

export const hashOf = (secret: string) => createHash("sha256").update(secret).digest("base64url");
export const newSecret = (bytes = 32) => randomBytes(bytes).toString("base64url");

interface CodeStore {
  run(sql: string, ...values: (string | number | null)[]): unknown;
}

/** Gives the code, which nobody can read off later. Also works beside the running service. */
export function addEntryCode(store: CodeStore, email: string | null): string {
  const code = newSecret(18);
  store.run("DELETE FROM entry_codes WHERE expires_at < ?", Date.now());
  store.run(
    "INSERT INTO entry_codes (hash, email, expires_at) VALUES (?, ?, ?)",
    hashOf(code),
    email,
    Date.now() + LINK_MS,
  );
  return code;
}

/** Those that would still let somebody into this account. */
export function endEntryCodes(store: CodeStore, email: string): void {
  store.run("DELETE FROM entry_codes WHERE email = ?", email);
}
