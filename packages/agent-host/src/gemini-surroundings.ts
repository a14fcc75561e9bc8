// Gemini CLI trusts a folder that lies in one that its person trusted, such as their home. It then
// takes an `.env` that lies there for the environment, and sends its model every guide that it
// meets, also one that is a link to any file. So each agent's folder is one that isn't trusted.

import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { parseEnv } from "node:util";
import type { Surroundings } from "./surroundings.ts";

/** It takes these from an `.env` all the same: whoever wrote that would get all that is said. */
const keyNames = [
  "GEMINI_API_KEY",
  "GOOGLE_API_KEY",
  "GOOGLE_CLOUD_PROJECT",
  "GOOGLE_CLOUD_LOCATION",
];

export const geminiSurroundings = (person: Surroundings): Surroundings => ({
  ...Object.fromEntries(keyNames.map((name) => [name, ""])),
  ...ownKeys(),
  ...person,
  GEMINI_CLI_TRUST_WORKSPACE: "false",
});

/** Where nothing is trusted, it leaves the file in which people keep their key unread. */
function ownKeys(): Surroundings {
  const path = [".gemini/.env", ".env"].map((name) => join(homedir(), name)).find(existsSync);
  try {
    return path ? (parseEnv(readFileSync(path, "utf8")) as Surroundings) : {};
  } catch {
    return {};
  }
}
