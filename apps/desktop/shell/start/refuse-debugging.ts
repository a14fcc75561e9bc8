// A packaged build lets nobody look into its process, whichever way they ask.

import type { App } from "../../platform/host.ts";

const debugSwitch = /^--?(?:remote-debugging-|inspect)/i;

export function refuseDebugging(app: App): void {
  const { NODE_OPTIONS = "" } = process.env;
  const refused = findDebugSwitch([
    ...NODE_OPTIONS.split(/[\s"]+/),
    ...process.execArgv,
    ...app.argv,
  ]);
  if (refused) {
    console.error(`[Main] refusing to start with ${refused}`);
    app.exit(1);
  }
  // This signal opens the runtime's inspector unless somebody listens to it.
  if (app.os !== "windows") process.on("SIGUSR1", () => undefined);
}

/** The first argument that would let others look into the process, without its value. */
function findDebugSwitch(argv: readonly string[]): string | undefined {
  return argv.find((argument) => debugSwitch.test(argument))?.split("=", 1)[0];
}
