/*
 * Registers a chord through BrowserKeys in a running browser, has the test display press it, gives
 * it back and lets X11Keys take the same chord. That last step shows that the system has the chord
 * free again. The browser has to live until then, as the chord is given back through one of its
 * pages.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { findChromium } from "../../../../scripts/chromium.mjs";
import { hasDisplayServer, startTestDisplay } from "../desktop/test-display.ts";
import { X11Keys } from "../desktop/x11-keys.ts";
import { BrowserKeys } from "./browser-keys.ts";
import { startBrowser } from "./browser-process.ts";

test.runIf(hasDisplayServer)(
  "the browser holds a chord for us until it is given back",
  async () => {
    const display = await startTestDisplay();
    const folder = mkdtempSync(join(tmpdir(), "orvane-keys-"));
    const browser = await startBrowser({
      executable: findChromium() ?? "chromium",
      profileDir: join(folder, "browser"),
      headless: false,
      language: undefined,
      downloads: folder,
      bodyOrigins: "http://*.body.localhost:9",
      pageServer: undefined,
    });
    const keys = new BrowserKeys(
      async () => browser,
      () => join(folder, "keys"),
      () => "linux",
    );
    const pressed = vi.fn();
    const chord = "CommandOrControl+Shift+Space";
    expect(await keys.register(chord, pressed, "Quick Ask")).toBe(true);
    await display.holdChord();
    await vi.waitFor(() => expect(pressed).toHaveBeenCalled());
    keys.unregister(chord);
    const others = new X11Keys();
    // unregister returns before the browser has let go, so another holder may be refused at first
    // and tries again until it succeeds.
    await vi.waitFor(async () => expect(await others.register(chord, () => undefined)).toBe(true));

    browser.connection.browser.tell("Browser.close");
    await browser.ended;
    display.end();
    rmSync(folder, { recursive: true, force: true, maxRetries: 100, retryDelay: 100 });
  },
);
