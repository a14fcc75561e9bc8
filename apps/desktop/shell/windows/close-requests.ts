// Before a window closes, its page may take the request for itself and close a
// dialog or panel instead. A held close key must not then close window after
// window: while it is held, its repeats do nothing.

import type { PlatformName } from "@orvane/protocol/bridge";
import { shortcutKeysFor, toAccelerator } from "@orvane/protocol/shortcuts";
import { parseAccelerator } from "../../platform/accelerators.ts";
import type { HostWindow } from "../../platform/host.ts";

/**
 * A page that hasn't answered by then has its window closed.
 */
const ANSWER_MS = 300;
/**
 * Each repeat starts this time anew, so a hold whose key-up gets lost ends by itself after 600 ms.
 */
const HOLD_MS = 600;

export class CloseRequests {
  readonly #pending = new Map<HostWindow, NodeJS.Timeout>();
  readonly #held = new Map<HostWindow, NodeJS.Timeout>();

  watch(window: HostWindow, os: PlatformName): void {
    // A repeat only renews a hold that already exists; it never begins one.
    window.page.holdBack(parseAccelerator(toAccelerator(shortcutKeysFor("closeWindow", os)), os), {
      repeated: () => this.#held.has(window) && this.#hold(window),
      keyUp: () => this.#releaseKey(window),
    });
    // Once the focus is elsewhere, the key-up may not reach this window.
    window.onBlur(() => this.#releaseKey(window));
    window.onClosed(() => this.#forget(window));
    // The page that was asked is going away, so its request lapses and the window stays.
    window.page.onStartLoading(() => this.#cancel(window));
    window.page.onProcessGone(() => this.#cancel(window));
  }

  /**
   * Asks the page and starts the time for its answer. A second request while one is pending
   * neither asks again nor extends that time. The close key is also ignored while held, but a
   * request from elsewhere still gets through then.
   */
  request(window: HostWindow, fromAccelerator: boolean): void {
    const isHeld = this.#held.has(window);
    if (fromAccelerator && (isHeld || this.#pending.has(window))) this.#hold(window);
    if ((fromAccelerator && isHeld) || this.#pending.has(window)) return;

    const { page } = window;
    // Such a page can't answer, so waiting would only delay the closing.
    if (page.isDestroyed() || page.isLoadingMain() || page.isCrashed()) {
      this.#closeNow(window);
      return;
    }
    if (fromAccelerator) this.#hold(window);
    const timer = setTimeout(() => this.#closeNow(window), ANSWER_MS).unref();
    this.#pending.set(window, timer);
    page.send("window:close-request");
  }

  complete(window: HostWindow, handled: boolean): void {
    // An answer after the time is up, or without a request, does nothing.
    if (!this.#pending.has(window)) return;
    this.#cancel(window);
    if (!handled) this.#closeNow(window);
  }

  #closeNow(window: HostWindow): void {
    // Clears the timers first, so that none fires for a window that is closing.
    this.#forget(window);
    if (!window.isDestroyed()) window.close();
  }

  #hold(window: HostWindow): void {
    clearTimeout(this.#held.get(window));
    this.#held.set(window, setTimeout(() => this.#held.delete(window), HOLD_MS).unref());
  }

  #releaseKey(window: HostWindow): void {
    clearTimeout(this.#held.get(window));
    this.#held.delete(window);
  }

  #cancel(window: HostWindow): void {
    clearTimeout(this.#pending.get(window));
    this.#pending.delete(window);
  }

  #forget(window: HostWindow): void {
    this.#cancel(window);
    this.#releaseKey(window);
  }
}
