// A Mac gives links to application bundles alone, and we are none. So a script that
// starts us with the link that it gets is made into a bundle, by the system's own tools.

import { execFile } from "node:child_process";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { LAUNCH_SERVICES } from "./launch-services.ts";
import { type LinkHandler, shellLine } from "./link-handler.ts";
import { readIfThere } from "./read-if-there.ts";

const run = promisify(execFile);

export async function registerOnMac(handler: LinkHandler): Promise<void> {
  const { applicationId, applicationName, folder, scheme } = handler;
  const script = linkScript(handler);
  const made = join(folder, "links.applescript");
  if (readIfThere(made) === script) return;
  // The system asks people whether they want to open it, by this name.
  const bundle = join(folder, "Links", `${applicationName}.app`);
  rmSync(bundle, { recursive: true, force: true });
  mkdirSync(join(folder, "Links"), { recursive: true });
  await run("osacompile", ["-o", bundle, "-e", script]);
  const facts = {
    CFBundleIdentifier: `${applicationId}.links`,
    CFBundleURLTypes: [{ CFBundleURLName: applicationName, CFBundleURLSchemes: [scheme] }],
    LSUIElement: true,
  };
  const plist = join(bundle, "Contents", "Info.plist");
  for (const [key, value] of Object.entries(facts))
    await run("plutil", ["-replace", key, "-json", JSON.stringify(value), plist]);
  // The changed facts broke the seal that came with it. Not every Mac has what renews it,
  // nor needs it for what was made there.
  await run("codesign", ["--force", "--sign", "-", bundle]).catch(() => undefined);
  await run(LAUNCH_SERVICES, ["-f", bundle]);
  writeFileSync(made, script);
}

/** It ends at once, and we go on without it. */
export function linkScript(handler: Pick<LinkHandler, "command" | "env">): string {
  const text = shellLine(handler).replace(/["\\]/g, "\\$&");
  return `on open location address
  do shell script "${text} " & quoted form of address & " >/dev/null 2>&1 &"
end open location
`;
}
