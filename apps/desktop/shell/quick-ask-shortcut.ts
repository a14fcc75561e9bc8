// The one chord that works while another application is in front: it shows or hides
// Quick Ask. People choose it and switch it off; another application may hold it.

import { join } from "node:path";
import { readSettingsFile, writeSettingsFile } from "@orvane/local-core/settings-file";
import type { QuickAskShortcutState } from "@orvane/protocol/bridge";
import { isRecord } from "@orvane/protocol/raw-record";
import { isValidGlobalShortcut, shortcutKeysFor, toAccelerator } from "@orvane/protocol/shortcuts";
import { Signal } from "@orvane/protocol/signal";
import type { App, GlobalKeys } from "../platform/host.ts";
import { shellText } from "./texts.ts";

export interface QuickAskShortcutParts {
  readonly businessDataDir: string;
  readonly os: App["os"];
  readonly globalKeys: GlobalKeys;
  readonly onQuickAsk: () => void;
}

export class GlobalShortcutRegistry {
  readonly #filePath: string;
  #keys: string;
  #enabled = true;
  /** The accelerator that this desktop gives us. */
  #registered: string | undefined;
  /** The one that the person chose in its place, where the desktop lets them. */
  #chosen: string | undefined;
  readonly #changed = new Signal();
  readonly onChanged = this.#changed.on;
  /** One change at a time: each begins with what the last one has left registered. */
  #changing: Promise<unknown> = Promise.resolve();

  readonly #parts: QuickAskShortcutParts;

  constructor(parts: QuickAskShortcutParts) {
    this.#parts = parts;
    this.#filePath = join(parts.businessDataDir, "shortcuts.json");
    this.#keys = shortcutKeysFor("quickAsk", parts.os);
    const { quickAsk } = readSettingsFile(this.#filePath);
    const { keys, enabled } = isRecord(quickAsk) ? quickAsk : {};
    if (this.accepts(keys)) this.#keys = keys;
    if (typeof enabled === "boolean") this.#enabled = enabled;
  }

  /** Undefined while the chord does nothing: then no menu shows it. */
  get quickAskAccelerator(): string | undefined {
    return this.#chosen ?? this.#registered;
  }

  get state(): QuickAskShortcutState {
    const keys = this.#chosen ?? this.#keys;
    const enabled = this.#enabled;
    return { keys, enabled, conflict: enabled && this.#registered === undefined };
  }

  accepts(keys: unknown): keys is string {
    return typeof keys === "string" && isValidGlobalShortcut(keys, this.#parts.os);
  }

  async registerDefaults(): Promise<void> {
    await this.#inTurn(async () => {
      const answer = await this.#register(this.#keys, this.#enabled);
      if (answer === "declined") this.#keep(this.#keys, false);
    }).catch((error) => console.warn("[Shortcuts] the answer was not saved:", error));
    if (this.state.conflict)
      console.warn(`[Shortcuts] Quick Ask does not get ${this.#keys} from this desktop`);
  }

  /**
   * False when the chord is invalid, or somebody else holds it: then nothing has changed. Nothing
   * has changed either when this throws, because the choice could not be stored. Whoever says no
   * to the desktop's question about new keys keeps the old ones, or none.
   */
  update(wanted: { readonly keys?: string; readonly enabled?: boolean }): Promise<boolean> {
    return this.#inTurn(async () => {
      if (wanted.keys !== undefined && !this.accepts(wanted.keys)) return false;
      const { keys = this.#keys, enabled = this.#enabled } = wanted;
      const answer = await this.#register(keys, enabled);
      if (enabled && !this.#registered && keys !== this.#keys) {
        await this.#register(this.#keys, this.#enabled);
        return answer === "declined";
      }
      try {
        this.#keep(keys, enabled && answer !== "declined");
      } catch (error) {
        await this.#register(this.#keys, this.#enabled);
        throw error;
      }
      return true;
    });
  }

  #keep(keys: string, enabled: boolean): void {
    writeSettingsFile(this.#filePath, { quickAsk: { keys, enabled } });
    this.#keys = keys;
    this.#enabled = enabled;
  }

  /** This chord takes the place of the one before it. */
  async #register(keys: string, enabled: boolean): Promise<boolean | "declined"> {
    const { globalKeys, onQuickAsk } = this.#parts;
    if (this.#registered) globalKeys.unregister(this.#registered);
    this.#registered = undefined;
    this.#chosen = undefined;
    let answer: boolean | "declined" = false;
    if (enabled) {
      const accelerator = toAccelerator(keys);
      const purpose = shellText("desktop.shortcuts.quick_ask");
      const onKeys = (chosen: string) => {
        this.#chosen = chosen;
        this.#changed.fire();
      };
      answer = await globalKeys
        .register(accelerator, onQuickAsk, purpose, onKeys)
        .catch(() => false);
      if (answer === true) this.#registered = accelerator;
    }
    this.#changed.fire();
    return answer;
  }

  #inTurn<T>(change: () => Promise<T>): Promise<T> {
    const done = this.#changing.then(change);
    this.#changing = done.catch(() => undefined);
    return done;
  }
}
