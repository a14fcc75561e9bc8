// A system-wide chord where we can't ask the system ourselves: browsers hold such chords
// for their extensions. Ours does nothing else, and has the right to nothing. It holds
// one chord.

import { type KeyChord, parseAccelerator } from "../accelerators.ts";
import type { App, GlobalKeys } from "../host.ts";
import { startExtension } from "./browser-extension.ts";
import { askBrowserPage } from "./browser-page.ts";
import type { Browser } from "./browser-process.ts";

const COMMAND = "chord";

interface Held {
  readonly accelerator: string;
  readonly pressed: () => void;
  readonly purpose: string;
}

export class BrowserKeys implements GlobalKeys {
  #held: Held | undefined;
  #extension = "";
  #installedIn: Browser["connection"] | undefined;
  /** Giving back takes its time, and comes before the next chord. */
  #changing: Promise<unknown> = Promise.resolve();

  readonly #browser: () => Promise<Browser>;
  /** Where the extension is written. */
  readonly #folder: () => string;
  readonly #os: () => App["os"];

  constructor(browser: () => Promise<Browser>, folder: () => string, os: () => App["os"]) {
    this.#browser = browser;
    this.#folder = folder;
    this.#os = os;
  }

  async register(accelerator: string, pressed: () => void, purpose: string): Promise<boolean> {
    if (this.#held) return false;
    this.#held = { accelerator, pressed, purpose };
    try {
      await this.#changing;
      await this.#hold(await this.#browser(), this.#held);
      return true;
    } catch (error) {
      console.warn("[Windows] no system-wide keys:", error);
      this.#held = undefined;
      return false;
    }
  }

  /** Another browser has taken the place of the one that held the chord. */
  async restore(browser: Browser): Promise<void> {
    if (this.#held) await this.#hold(browser, this.#held);
  }

  unregister(accelerator: string): void {
    if (this.#held?.accelerator !== accelerator) return;
    this.#held = undefined;
    this.#changing = this.#changing
      .then(() => this.#browser())
      .then(({ connection }) => this.#bind(connection, undefined))
      .catch((error) => console.warn("[Windows] a chord is still held:", error));
  }

  /** It ends with the browser. */
  unregisterAll(): void {
    this.#held = undefined;
  }

  async #hold({ connection }: Browser, { accelerator, purpose }: Held): Promise<void> {
    if (this.#installedIn !== connection) {
      const manifest = {
        name: purpose,
        commands: { [COMMAND]: { description: purpose, global: true } },
      };
      const script = `chrome.commands.onCommand.addListener(() => orvanePressed(""));`;
      const { id, worker } = await startExtension(connection, this.#folder(), manifest, script);
      this.#extension = id;
      worker.on("Runtime.bindingCalled", () => this.#held?.pressed());
      await worker.call("Runtime.enable");
      await worker.call("Runtime.addBinding", { name: "orvanePressed" });
      this.#installedIn = connection;
    }
    await this.#bind(connection, parseAccelerator(accelerator, this.#os()));
  }

  async #bind(connection: Browser["connection"], chord: KeyChord | undefined): Promise<void> {
    const command = { extensionId: this.#extension, commandName: COMMAND };
    const change = (to: object) =>
      `chrome.developerPrivate.updateExtensionCommand(${JSON.stringify({ ...command, ...to })})`;
    const keybinding = chord ? keysOf(chord, this.#os()) : "";
    // New keys are the browser's own at first, and only then can become the system's.
    const expression = `${change({ keybinding })}.then(() => ${change({ scope: "GLOBAL" })})`;
    await askBrowserPage(connection, "chrome://extensions/shortcuts", expression);
  }
}

const keyNames: Readonly<Record<string, string>> = { ",": "Comma", ".": "Period" };

/** The chord as the browser writes it. */
function keysOf({ key, ctrl, alt, shift, meta }: KeyChord, os: App["os"]): string {
  const isMac = os === "macos";
  const names = [
    // "Ctrl" would be the Command key on a Mac.
    ctrl && (isMac ? "MacCtrl" : "Ctrl"),
    meta && (isMac ? "Command" : "Search"),
    alt && "Alt",
    shift && "Shift",
    keyNames[key] ?? key,
  ];
  return names.filter(Boolean).join("+");
}
