// Guests are frames of our pages whose content strangers wrote: views, and the small
// pages in cards. Each has so much memory, and so much of a processor's time without an
// answer, and is ended beyond that. By the clock, a machine that is merely busy would end
// honest ones. So the clock counts only for those who wait and do nothing, and goes by
// how often the browser itself has answered meanwhile.
//
// Only a trace tells which process shows which frame, and it holds all of them up for a
// moment. So it is taken on suspicion: as long as all guests together stay within what
// one may have, nobody asks. Each look wakes all guests, and so those that rest are looked at
// ever less often.

import { setTimeout as pause } from "node:timers/promises";
import type { DevToolsSession, ProtocolRecord } from "./devtools.ts";
import type { ChromiumPage } from "./page.ts";
import { residentKiB } from "./process-memory.ts";

export interface Guest {
  /** Those of its frames that have a process of their own. */
  readonly frames: ReadonlySet<string>;
  /** Settles when its page has a moment. */
  ping(): Promise<unknown>;
  /** This works while the guest's scripts hang, too. */
  end(reason: "memory" | "unresponsive"): void;
}

const MAX_MEMORY_KIB = 512 * 1024;
const PATIENCE_SECONDS = 3;
const LOOK_EVERY_MS = 500;
/** What a page does by itself after a rest is seen so much later: it may have filled memory by then. */
const LONGEST_REST_MS = 4000;
/** A guest may leave this many looks unanswered, which is ten seconds and more. */
const PATIENCE_LOOKS = 20;
/** Whoever has worked less since the last look can't have filled much. */
const IDLE_SECONDS = 0.1;

/** The seconds that each process has worked. */
type Seconds = ReadonlyMap<number, number>;

export class GuestWatch {
  /** Who has not answered yet, and what processes had worked when they were asked. */
  readonly #asked = new Map<Guest, { readonly before: Seconds; looks: number }>();
  /** Processes that show our own pages. */
  readonly #ours = new Set<number>();
  #traced = new Map<ChromiumPage, ReadonlyMap<string, number>>();
  #memory: { readonly worked: number; readonly kib: ReadonlyMap<number, number> } | undefined;
  #browser: DevToolsSession | undefined;
  #rest = new AbortController();

  readonly #pages: () => readonly ChromiumPage[];

  constructor(pages: () => readonly ChromiumPage[]) {
    this.#pages = pages;
  }

  /** The watch goes on until the next browser takes over. */
  async start(browser: DevToolsSession): Promise<void> {
    this.#browser = browser;
    this.#asked.clear();
    this.#ours.clear();
    this.#memory = undefined;
    this.forget();
    for (let restMs = 0; this.#browser === browser; ) {
      await pause(restMs, undefined, { ref: false, signal: this.#rest.signal }).catch(() => {});
      this.#rest = new AbortController();
      await pause(LOOK_EVERY_MS, undefined, { ref: false });
      const isCalm = await this.#look(browser).catch((error) => {
        // A page that closes in this moment is measured no more.
        const isGone = /not found|has ended/.test(String(error));
        if (this.#browser === browser && !isGone)
          console.warn("[Windows] no guest can be measured:", error);
        return false;
      });
      restMs = isCalm ? Math.min(2 * restMs + LOOK_EVERY_MS, LONGEST_REST_MS) : 0;
    }
  }

  /** Frames have come, or changed their process. */
  forget(): void {
    this.#traced = new Map();
    this.#rest.abort();
  }

  /** The answer tells whether all have rested since the last look. */
  async #look(browser: DevToolsSession): Promise<boolean> {
    const hosts = this.#pages().filter(({ guests }) => guests.length > 0);
    const guests = hosts.flatMap((page) => page.guests);
    for (const guest of this.#asked.keys()) if (!guests.includes(guest)) this.#asked.delete(guest);
    if (guests.length === 0) return true;
    const areLate = this.#asked.size > 0;
    for (const question of this.#asked.values()) question.looks += 1;

    const { processInfo } = await browser.call("SystemInfo.getProcessInfo");
    const foreign = processInfo.filter(
      ({ type, id }) => type === "renderer" && !this.#ours.has(id),
    );
    const seconds: Seconds = new Map(foreign.map(({ id, cpuTime }) => [id, cpuTime]));
    const measured = this.#memory;
    const memory = await this.#measure(seconds);
    const haveWorked = this.#memory !== measured;
    const used = (ids: readonly number[]) =>
      ids.reduce((sum, id) => sum + (memory.get(id) ?? 0), 0);
    const isLate = (guest: Guest) => (this.#asked.get(guest)?.looks ?? 0) > PATIENCE_LOOKS;
    /** Whether the processes have worked so long since the guest last answered. */
    const hasWorked = (ids: readonly number[], guest: Guest, most = PATIENCE_SECONDS) => {
      const before = this.#asked.get(guest)?.before;
      return ids.some((id) => before && (seconds.get(id) ?? 0) - (before.get(id) ?? 0) > most);
    };

    const all = [...seconds.keys()];
    const isSuspect = (guest: Guest) => isLate(guest) || hasWorked(all, guest);
    if (used(all) > MAX_MEMORY_KIB || guests.some(isSuspect)) {
      // Windows without guests have processes too, which are not to be suspected again.
      for (const page of this.#pages()) {
        const processes = await this.#processesOf(page);
        for (const guest of page.guests) {
          const ids = [
            ...new Set([...guest.frames].flatMap((frame) => processes.get(frame) ?? [])),
          ];
          // It was on its way, and the next trace knows it.
          if (ids.length === 0) this.#traced.delete(page);
          const own = ids.filter((id) => !this.#ours.has(id));
          if (used(own) > MAX_MEMORY_KIB) guest.end("memory");
          else if (hasWorked(own, guest) || (isLate(guest) && !hasWorked(own, guest, IDLE_SECONDS)))
            guest.end("unresponsive");
        }
      }
    }
    for (const guest of guests) {
      if (this.#asked.has(guest)) continue;
      this.#asked.set(guest, { before: seconds, looks: 0 });
      const answered = () => this.#asked.delete(guest);
      guest.ping().then(answered, answered);
    }
    return !areLate && !haveWorked;
  }

  /** Asking the system costs far more than asking the browser who has worked. */
  async #measure(seconds: Seconds): Promise<ReadonlyMap<number, number>> {
    const worked = [...seconds.values()].reduce((sum, time) => sum + time, 0);
    if (!this.#memory || Math.abs(worked - this.#memory.worked) > IDLE_SECONDS)
      this.#memory = { worked, kib: await residentKiB([...seconds.keys()]) };
    return this.#memory.kib;
  }

  async #processesOf(page: ChromiumPage): Promise<ReadonlyMap<string, number>> {
    const known = this.#traced.get(page);
    if (known) return known;
    const traced = this.#traced;
    const found = new Map<string, number>();
    await page.trace("disabled-by-default-devtools.timeline", (event: ProtocolRecord) => {
      for (const { frame, processId } of event.args?.data?.frames ?? [])
        found.set(frame, processId);
    });
    const own = found.get(page.mainFrame ?? "");
    if (own !== undefined) this.#ours.add(own);
    traced.set(page, found);
    return found;
  }
}
