// Lets Node run this tree's sources as they are: threads that a test starts are not
// translated by the test runner.

import { readFile } from "node:fs/promises";
import { register } from "node:module";
import { fileURLToPath } from "node:url";

const asHooks = "?hooks";
if (!import.meta.url.endsWith(asHooks)) register(import.meta.url + asHooks);

/** @type {import("node:module").LoadHook} */
export async function load(url, context, nextLoad) {
  if (!url.endsWith(".ts")) return nextLoad(url, context);
  const { transformSync } = await import("rolldown/utils");
  const path = fileURLToPath(url);
  const { code, errors } = transformSync(path, await readFile(path, "utf8"));
  if (errors[0]) throw new Error(errors[0].message);
  return { format: "module", source: code, shortCircuit: true };
}
