// What becomes of the shell's own crashes and its pages' errors. The log has them all;
// builds that name an endpoint also report them, others load nothing for it.

import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { App } from "../../platform/host.ts";
import { waitBriefly } from "../../platform/wait-briefly.ts";
import type { CrashReportConfig } from "../core/core-host.ts";
import type { CrashClient, PageFault } from "./crash-client.ts";
import { wordless } from "./crash-text.ts";
import { logFatalError } from "./fatal-log.ts";

const FLUSH_MS = 2000;

export class CrashReports {
  readonly #client: Promise<CrashClient | undefined>;
  readonly #reported = new Set<string>();

  readonly config: CrashReportConfig | null;

  constructor(
    config: CrashReportConfig | null,
    home: string,
    connect: typeof connectClient = connectClient,
  ) {
    this.config = config;
    this.#client = config ? connect(config, home) : Promise.resolve(undefined);
  }

  setUser(id: string | null): void {
    this.#withClient((client) => client.scope.setUser(id === null ? null : { id }));
  }

  setLocale(locale: string): void {
    this.#withClient((client) => client.scope.setTag("app_locale", locale));
  }

  reportFatal(error: unknown): void {
    this.#withClient((client) => client.captureFatal(error));
  }

  /** Each place in our code once: what fails there may fail again every second. */
  reportCoreFault(error: Error): void {
    const fault = wordless(error);
    const place = `${fault.name} ${fault.message} ${fault.stack}`;
    if (this.#reported.has(place)) return;
    this.#reported.add(place);
    this.#withClient((client) => client.captureCoreFault(fault));
  }

  reportPageFault(fault: PageFault): void {
    this.#withClient((client) => client.capturePageFault(fault));
  }

  /**
   * The process ends as it would without us, once somebody has heard why. A second fault on
   * the way there ends it at once.
   */
  endOnFault(logsDir: string): void {
    process.once("uncaughtException", (error) => {
      console.error("[Main] uncaught:", error);
      logFatalError(logsDir, `uncaught: ${error instanceof Error ? error.stack : String(error)}`);
      this.reportFatal(error);
      this.flush().finally(() => process.exit(1));
    });
  }

  /** Waits until all reports are sent, but not for long. */
  flush(): Promise<void> {
    const sent = this.#client.then((client) => client?.flush(FLUSH_MS));
    return waitBriefly(sent, FLUSH_MS);
  }

  #withClient(use: (client: CrashClient) => void): void {
    void this.#client.then((client) => client && use(client));
  }
}

async function connectClient(
  config: CrashReportConfig,
  home: string,
): Promise<CrashClient | undefined> {
  try {
    const { createCrashClient } = await import("./crash-client.ts");
    return createCrashClient(config, home);
  } catch (error) {
    console.warn("[Main] crashes won't be reported:", error);
    return undefined;
  }
}

export function crashReportConfig(
  app: Pick<App, "version" | "packaged" | "paths">,
  dsn: string | undefined,
  environment: string,
): CrashReportConfig | null {
  if (!dsn) return null;
  const build = app.packaged ? readBuildNumber(app.paths.resources) : undefined;
  const release = `orvane-desktop@${app.version}${build === undefined ? "" : `+${build}`}`;
  return { dsn, release, environment };
}

/** Only application bundles of macOS have one. */
function readBuildNumber(resources: string): string | undefined {
  try {
    const plist = readFileSync(join(dirname(resources), "Info.plist"), "utf8");
    return /<key>CFBundleVersion<\/key>\s*<string>(\d+)<\/string>/.exec(plist)?.[1];
  } catch {
    return undefined;
  }
}
