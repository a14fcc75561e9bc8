// How windows go out of sight while they wait for their next use. The browser can only
// minimize them, and what that does is up to the desktop.

import { minimizesWindows } from "../desktop/x11-display.ts";

export class Hiding {
  /** There we have a say in a new window before the window manager. */
  readonly isX11: boolean;
  #asked: Promise<boolean> | undefined;
  /** Until the desktop has been asked, it counts as one that knows no minimized windows. */
  #knowsMinimized: boolean;

  constructor(headless: boolean) {
    this.isX11 = process.platform === "linux" && !headless && !process.env.WAYLAND_DISPLAY;
    this.#knowsMinimized = !this.isX11;
  }

  /** Minimized windows are out of sight until we want them. Others have to be closed. */
  get byMinimizing(): boolean {
    // Wayland lets nobody but the person bring a minimized window back.
    return this.#knowsMinimized && !process.env.WAYLAND_DISPLAY;
  }

  async ask(): Promise<void> {
    if (!this.isX11) return;
    this.#asked ??= minimizesWindows();
    this.#knowsMinimized = await this.#asked;
  }
}
