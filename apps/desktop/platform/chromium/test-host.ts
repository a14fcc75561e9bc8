// The real host for tests: a browser without a display in a folder of its own, and
// one window whose page the test writes.

import { mkdtempSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "vite";
import { findChromium } from "../../../../scripts/chromium.mjs";
import type { HostWindow, ViewOptions, WindowHost, WindowOptions } from "../host.ts";
import { createChromiumHost } from "./chromium-host.ts";
import { ChromiumPage } from "./page.ts";
import { ChromiumView } from "./view.ts";

/**
 * Documents are numbered below this origin, and the profile's handler is registered for exactly
 * this spelling.
 */
export const ORIGIN = "https://workbench.localhost";

/**
 * Bundles one script in memory into a self-contained function, whose exports end up in a global
 * called `name`. That is how the bridge script below can call `bridge.connectBridgeHost()`.
 */
async function bundle(entry: string, name: string): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: "error",
    root: join(import.meta.dirname, ".."),
    build: { write: false, minify: false, lib: { entry, name, formats: ["iife"] } },
  });
  // A library build gives a list with one result for each format, here one. Anything else leaves
  // `first` undefined and ends in the error below.
  const [first] = Array.isArray(built) ? built : [];
  const chunk = first?.output[0];
  if (chunk?.type !== "chunk") throw new Error(`${entry} gave no script`);
  return chunk.code;
}

export interface TestHost {
  readonly host: WindowHost;
  /** Opens a window with this content. Its scripts find the road to the host as `shell`. */
  open(
    html: string,
    options?: Partial<WindowOptions>,
  ): Promise<HostWindow & { readonly page: ChromiumPage }>;
  openView(options: ViewOptions): ChromiumView;
  /**
   * Resolves once the host has quit and its folder is removed.
   */
  end(): Promise<void>;
}

export async function startTestHost(): Promise<TestHost> {
  // Scripts, user data and the browser's own data all lie in here, so `end` has a single folder to
  // remove.
  const folder = mkdtempSync(join(tmpdir(), "orvane-host-"));
  const write = (name: string, text: string) => {
    writeFileSync(join(folder, name), text);
    return join(folder, name);
  };
  const [relay, bridge] = await Promise.all([
    bundle("page/relay.ts", "relay"),
    bundle("page/bridge-host.ts", "bridge"),
  ]);
  // The line added after the bundle runs in the page and sets the `shell` that a test's scripts
  // use.
  const bridgeScript = write("bridge.js", `${bridge}\nwindow.shell = bridge.connectBridgeHost();`);
  const desktop = ["DISPLAY", "WAYLAND_DISPLAY", "DBUS_SESSION_BUS_ADDRESS", "XDG_RUNTIME_DIR"];
  const kept = desktop.map((name) => [name, process.env[name]] as const);
  // Taken away only while the host is created, so that it finds no desktop in the environment.
  for (const name of desktop) delete process.env[name];
  // Replaced in `end`. The host gets a function that looks this up when called, not the empty one
  // of now.
  let ended = () => {};
  const host = createChromiumHost({
    executable: findChromium() ?? "chromium",
    // Only a development build talks to the process that has started it.
    packaged: true,
    version: "0.0.0",
    relayScript: write("relay.js", relay),
    spellingScript: join(folder, "spelling-thread.js"),
    resources: folder,
    icon: join(folder, "icon.svg"),
    argv: [],
    end: (() => ended()) as () => never,
  });
  // Variables that were unset stay deleted: assigning undefined would store the text "undefined".
  for (const [name, value] of kept) if (value !== undefined) process.env[name] = value;
  host.app.setIdentity({
    id: "app.test",
    name: "Test",
    userDataDir: folder,
    pageDataDir: join(folder, "browser"),
  });
  // Filled by `open` and read by the handler at each request, so documents may be added while the
  // browser runs.
  const documents = new Map<string, string>();
  // The whole address is the key, so even an added query gives 404, with an empty body.
  host.profile.serve(ORIGIN, async ({ url }) => ({
    status: documents.has(url) ? 200 : 404,
    headers: [
      ["Content-Type", "text/html; charset=utf-8"],
      [
        "Content-Security-Policy",
        "default-src 'self' 'unsafe-inline' data: https://*.localhost; frame-src https://*.invalid",
      ],
    ],
    body: new TextEncoder().encode(documents.get(url)),
  }));
  await host.app.whenReady();
  return {
    host,
    async open(html, options) {
      // Entries are never removed, so the size is a fresh number each time: 0 for the first
      // window, 1 for the next.
      const url = `${ORIGIN}/${documents.size}`;
      // Stored before the page loads, or the handler would answer 404.
      documents.set(url, `<!doctype html>${html}`);
      // A test's options override the size and `show`, but not `page`, which comes last: without
      // the bridge there would be no `shell`.
      const window = host.windows.create({
        width: 800,
        height: 600,
        show: true,
        ...options,
        page: { bridgeScript },
      });
      const { page } = window;
      if (!(page instanceof ChromiumPage)) throw new Error("This is no page of Chromium");
      await page.load(url);
      // Still the same window object; this only lets the type tell that its page is a
      // `ChromiumPage`.
      return Object.assign(window, { page });
    },
    openView(options) {
      const view = host.views.create(options);
      if (!(view instanceof ChromiumView)) throw new Error("This is no view of Chromium");
      return view;
    },
    async end() {
      await new Promise<void>((resolve) => {
        // Set before quitting, as the host may call it while `quit` still runs, and the promise
        // would then never resolve.
        ended = resolve;
        host.app.quit();
      });
      // The browser may still be writing, and for that it may need to be heard.
      await rm(folder, { recursive: true, force: true, maxRetries: 30, retryDelay: 100 });
    },
  };
}
