// Where windows stood when they were last seen.

import { join } from "node:path";
import { readSettingsFile, writeSettingsFile } from "@orvane/local-core/settings-file";
import type { HostWindow, Rect } from "../../platform/host.ts";

interface SavedWindowState extends Rect {
  readonly isMaximized: boolean;
}

interface UsualSize {
  readonly width: number;
  readonly height: number;
  readonly minWidth: number;
  readonly minHeight: number;
}

export interface WindowBounds extends UsualSize {
  readonly x?: number;
  readonly y?: number;
  readonly isMaximized?: boolean;
}

const SETTLE_MS = 250;
/** Window systems refuse larger ones, and then there would be no window at all. */
const LARGEST = 32_767;

const isSize = (size: unknown) => typeof size === "number" && size > 0 && size <= LARGEST;

export class WindowStateStore {
  readonly #filePath: string;
  #cache: Record<string, SavedWindowState>;

  constructor(businessDataDir: string) {
    this.#filePath = join(businessDataDir, "window-state.json");
    this.#cache = readSettingsFile(this.#filePath) as Record<string, SavedWindowState>;
  }

  getBounds(key: string, usual: UsualSize): WindowBounds {
    const saved = this.#cache[key];
    if (!saved) return usual;
    const width = isSize(saved.width) ? saved.width : usual.width;
    const height = isSize(saved.height) ? saved.height : usual.height;
    const size = {
      ...usual,
      // Under Wayland, only large text may have left it so little room.
      width: Math.max(width, usual.minWidth),
      height: Math.max(height, usual.minHeight),
      isMaximized: saved.isMaximized,
    };
    const { x, y } = saved;
    return typeof x === "number" && typeof y === "number" ? { x, y, ...size } : size;
  }

  track(key: string, window: HostWindow): void {
    let timer: NodeJS.Timeout | undefined;
    const settle = () => {
      clearTimeout(timer);
      timer = setTimeout(() => this.#save(key, window), SETTLE_MS).unref();
    };
    window.onResize(settle);
    window.onMove(settle);
    window.onClose(settle);
  }

  #save(key: string, window: HostWindow): void {
    if (window.isDestroyed()) return;
    // One that fills the screen shall get its own size back.
    const { x, y, width, height } = window.normalBounds();
    this.#cache[key] = { x, y, width, height, isMaximized: window.isMaximized() };
    try {
      writeSettingsFile(this.#filePath, this.#cache);
    } catch (error) {
      // Nobody chose this place as a setting, so nobody is disturbed for it.
      console.warn(`[Windows] ${this.#filePath} was not saved:`, error);
    }
  }
}
