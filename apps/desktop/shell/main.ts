/*
 * Starts the desktop application: it prepares the process, builds the Chromium host and hands it
 * to `startApplication`. Paths are worked out from the folder of the running module, and whether
 * the build is packaged decides which icon is used and whether there is an installation. A start
 * that fails is told to the person through the same host, and then the process ends.
 */
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { nameTimeZone } from "@orvane/local-core/computer-zone";
import { outliveTerminal } from "@orvane/local-core/outlive-terminal";
import { ensureChromium } from "../../../scripts/chromium.mjs";
import { createChromiumHost } from "../platform/chromium/chromium-host.ts";
import { knownReason, tellOfFailure } from "./reports/fatal-start.ts";
import { hideLinks } from "./start/hide-links.ts";
import { readPageServer } from "./start/identity.ts";
import { type BuildSettings, startApplication } from "./start/start-up.ts";
import { Installation } from "./updates/installation.ts";

declare const __APP_VERSION__: string;
declare const __PACKAGED__: boolean;
declare const __BUILD_SETTINGS__: BuildSettings;

outliveTerminal();
hideLinks();
nameTimeZone();
const here = dirname(fileURLToPath(import.meta.url));
const resources = join(here, "..", "..", "resources");

/**
 * Undefined when not packaged, so later uses need the `?.`.
 */
const installation = __PACKAGED__ ? new Installation(join(here, "..", "..")) : undefined;

const host = createChromiumHost({
  executable: ensureChromium(),
  packaged: __PACKAGED__,
  version: __APP_VERSION__,
  relayScript: join(here, "relay.js"),
  spellingScript: join(here, "spelling-thread.js"),
  resources,
  icon: __PACKAGED__
    ? join(resources, "app-icon.svg")
    : join(here, "..", "..", "renderer", "design", "app-icon.svg"),
  argv: process.argv.slice(2),
  // The program itself is told of links in Windows: a batch file would read more into them.
  starter: process.platform === "win32" ? undefined : installation?.starter,
  pageServer: readPageServer({ packaged: __PACKAGED__ }),
});

startApplication(host, __BUILD_SETTINGS__, installation).catch((error: unknown) => {
  // A sentence that says what to do needs no trace above it.
  if (!knownReason(error)) console.error("[Main] the application did not start:", error);
  // Without an installation this is always "starting".
  tellOfFailure(host, error, installation?.isTried ? "trying" : "starting");
  process.exit(1);
});
