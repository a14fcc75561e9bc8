// Closes what is kept of an account, so that a copy of its folder opens nothing: the key lies in
// another place. Each text belongs to its account, and can't be put in the place of another one.

import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

const CIPHER = "aes-256-gcm";
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export class Seal {
  readonly #keyFile: string;
  #key: Buffer | undefined;

  constructor(keyFile: string) {
    this.#keyFile = keyFile;
    this.#key = readKey(keyFile);
  }

  /** The first account makes it. */
  requireKey(): Buffer {
    this.#key ??= makeKey(this.#keyFile);
    return this.#key;
  }

  close(accountId: string, text: string): string {
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv(CIPHER, this.requireKey(), nonce).setAAD(Buffer.from(accountId));
    const closed = [nonce, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()];
    return Buffer.concat(closed).toString("base64");
  }

  open(accountId: string, closed: string): string {
    if (!this.#key) throw new Error(`The key is not in ${this.#keyFile}`);
    const bytes = Buffer.from(closed, "base64");
    const decipher = createDecipheriv(CIPHER, this.#key, bytes.subarray(0, NONCE_BYTES))
      .setAAD(Buffer.from(accountId))
      .setAuthTag(bytes.subarray(-TAG_BYTES));
    const text = decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES));
    return Buffer.concat([text, decipher.final()]).toString("utf8");
  }
}

/** Without it, the service runs, and nobody's account opens until it is back. */
function readKey(path: string): Buffer | undefined {
  try {
    // What would keep the first account from making it is told at the start.
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    const key = Buffer.from(readFileSync(path, "utf8"), "base64");
    if (key.length === KEY_BYTES) return key;
    console.error(`[Connectors] ${path} holds no key of accounts`);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT")
      console.error(
        "[Connectors] the key of accounts has no place here, or can't be read. Name one with --account-key:",
        (error as Error).message,
      );
  }
  return undefined;
}

/** Never in the place of another one, which may only be unreadable for now. */
function makeKey(path: string): Buffer {
  if (existsSync(path)) throw new Error(`${path} can't be used as the key of accounts`);
  const key = randomBytes(KEY_BYTES);
  // Half a key, from a full disk, would be in the way of a whole one.
  writeFileSync(`${path}.new`, `${key.toString("base64")}\n`, { mode: 0o600, flush: true });
  renameSync(`${path}.new`, path);
  return key;
}
