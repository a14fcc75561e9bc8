// The browser behind our windows, for as long as the application runs. When one is
// lost, the next takes its place; only one that is lost again and again ends it all.

import { Signal } from "@orvane/protocol/signal";
import type { Browser } from "./browser-process.ts";

const MOST_LOSSES = 2;
const LOSS_SPAN_MS = 60_000;

export class LastingBrowser {
  #browser: Promise<Browser> | undefined;
  #losses: number[] = [];
  #isLeaving = false;
  #hasRun = false;
  readonly lost = new Signal<[isOver: boolean]>();

  readonly #start: () => Promise<Browser>;
  /** Called before any window opens. */
  readonly #prepare: (browser: Browser) => Promise<void>;
  /** One by one pages still say what they must; a browser that ends drops them unheard. */
  readonly #closePages: () => Promise<unknown>;
  /** Leaves if there is nothing left to show a window on. */
  readonly #leaveWithDisplay: () => Promise<void>;

  constructor(
    start: () => Promise<Browser>,
    prepare: (browser: Browser) => Promise<void>,
    closePages: () => Promise<unknown>,
    leaveWithDisplay: () => Promise<void>,
  ) {
    this.#start = start;
    this.#prepare = prepare;
    this.#closePages = closePages;
    this.#leaveWithDisplay = leaveWithDisplay;
  }

  /** The browser that runs, or the next one. */
  started(): Promise<Browser> {
    this.#browser ??= this.#begin().catch(async (error) => {
      // Whoever starts the application hears of the first failure, and nobody of a later one.
      if (this.#hasRun && (await this.#isMissed())) this.lost.fire(true);
      throw error;
    });
    return this.#browser;
  }

  /** Settles when the browser has put everything away. */
  async leave(): Promise<void> {
    this.#isLeaving = true;
    const browser = await this.#browser;
    await this.#closePages();
    browser?.connection.browser.tell("Browser.close");
    await browser?.ended;
  }

  async #begin(): Promise<Browser> {
    for (;;) {
      const browser = await this.#start();
      try {
        await this.#prepare(browser);
        this.#hasRun = true;
        void browser.ended.then(() => this.#ended());
        return browser;
      } catch (error) {
        if (this.#isLeaving || this.#isOver()) throw error;
      }
    }
  }

  async #ended(): Promise<void> {
    if (!(await this.#isMissed())) return;
    this.#browser = undefined;
    this.lost.fire(this.#isOver());
  }

  async #isMissed(): Promise<boolean> {
    if (!this.#isLeaving) await this.#leaveWithDisplay();
    return !this.#isLeaving;
  }

  /** Counts one more loss. */
  #isOver(): boolean {
    const now = performance.now();
    this.#losses = [...this.#losses.filter((at) => now - at < LOSS_SPAN_MS), now];
    return this.#losses.length > MOST_LOSSES;
  }
}
