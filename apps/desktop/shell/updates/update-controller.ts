// Keeps the application up to date: looks for releases from time to time, records
// each step in one state, and installs when the person asks.

import { isDiskFull } from "@orvane/local-core/failure";
import type { UpdateState } from "@orvane/protocol/records/updates";
import { Signal } from "@orvane/protocol/signal";
import type { App } from "../../platform/host.ts";
import { shellText } from "../texts.ts";
import { ExpiredFeedError } from "./release-manifest.ts";
import { normalizeReleaseNotes } from "./release-notes.ts";
import type { Updater, UpdaterEvent } from "./updater.ts";

export interface UpdateParts {
  readonly app: Pick<App, "version" | "onWindowFocus">;
  /** A development build has none, and never looks. */
  readonly updater: Updater | undefined;
  /** Runs just before the installation. Answers what ends it when nothing comes of that. */
  readonly onBeforeQuitAndInstall?: (version: string | null) => (() => void) | undefined;
}

/**
 * The first look comes ten seconds after the start, later ones every 240 minutes, which is four
 * hours. A window that gets the focus looks too, once an hour has passed since the last check.
 */
const FIRST_CHECK_MS = 10_000;
const CHECK_EVERY_MS = 240 * 60_000;
const FOCUS_CHECK_AFTER_MS = 60 * 60_000;

export class UpdateController {
  #state: UpdateState;
  readonly #changed = new Signal<[UpdateState]>();
  readonly onStateChanged = this.#changed.on;
  /**
   * Zero lies so far back that the first window focus passes the one-hour test at once, even ahead
   * of the ten-second timer.
   */
  #lastCheckAt = 0;
  /**
   * Set once an installation is accepted, so that a second call is refused. An error or a newly
   * downloaded release resets it.
   */
  #installing = false;
  #disposeOverlay: (() => void) | undefined;

  readonly #parts: UpdateParts;

  constructor(parts: UpdateParts) {
    this.#parts = parts;
    this.#state = {
      channel: "stable",
      current_version: parts.app.version,
      status: "idle",
      available_version: null,
      download_percent: 0,
      release_notes: null,
      error_message: null,
      feed_expired: false,
      has_feed: parts.updater !== undefined,
    };
    // An event is merged into the state, so the state has to stand before the updater can report.
    parts.updater?.onEvent((event) => this.#handle(event));
  }

  startScheduledChecks(): void {
    if (!this.#parts.updater) return;
    // A scheduled look must not disturb a download or replace "downloaded", because
    // `quitAndInstall` refuses in any other status.
    const check = () => {
      const { status } = this.#state;
      if (status !== "downloading" && status !== "downloaded") void this.checkForUpdates();
    };
    // Without `unref` these timers alone would keep the process running.
    setTimeout(check, FIRST_CHECK_MS).unref();
    setInterval(check, CHECK_EVERY_MS).unref();
    this.#parts.app.onWindowFocus(() => {
      if (Date.now() - this.#lastCheckAt >= FOCUS_CHECK_AFTER_MS) check();
    });
  }

  getSnapshot(): UpdateState {
    // A copy, so that a caller who changes the snapshot doesn't change the controller's own state.
    return { ...this.#state };
  }

  async checkForUpdates(manual = false): Promise<UpdateState> {
    const { updater } = this.#parts;
    if (updater) {
      // Noted before the answer comes, so a failed check counts as well and window focus doesn't
      // repeat it within the hour.
      this.#lastCheckAt = Date.now();
      // A rejection becomes the "error" state. The caller still gets a snapshot, and scheduled
      // checks, which nobody awaits, leave no unhandled rejection.
      await updater
        .check(manual)
        .catch((error) => this.#fail(error, "Failed to check for updates"));
    } else if (manual) {
      // With no updater nothing is looked up, but the patch still fires `onStateChanged`, so
      // listeners hear an answer to the manual check.
      this.#patch({ status: "idle", error_message: null });
    }
    return this.getSnapshot();
  }

  /** False while there is nothing to install. */
  quitAndInstall(): boolean {
    const { updater, onBeforeQuitAndInstall } = this.#parts;
    if (!updater || this.#state.status !== "downloaded" || this.#installing) return false;
    this.#installing = true;
    try {
      // The hook is an extra: when it throws, the installation goes on without anything to dispose
      // of.
      this.#disposeOverlay = onBeforeQuitAndInstall?.(this.#state.available_version);
    } catch (error) {
      console.warn("[updater] pre-restart hook failed:", error);
    }
    try {
      updater.quitAndInstall();
      // True says only that the updater took the call. A later failure comes as an "error" event,
      // which takes the installation back.
      return true;
    } catch (error) {
      this.#cancelPendingInstall();
      this.#fail(error, "Failed to install update");
      return false;
    }
  }

  #handle(event: UpdaterEvent): void {
    switch (event.kind) {
      case "checking":
        this.#patch({ status: "checking", error_message: null, feed_expired: false });
        break;
      case "available":
        this.#patch({
          status: "available",
          available_version: event.version,
          release_notes: normalizeReleaseNotes(event.notes),
        });
        break;
      case "notAvailable":
        this.#patch({ status: "idle", available_version: null, release_notes: null });
        break;
      case "progress":
        this.#patch({ status: "downloading", download_percent: Math.round(event.percent) });
        break;
      case "downloaded":
        this.#installing = false;
        // The release notes from "available" stay when this event brings none that can be used.
        this.#patch({
          status: "downloaded",
          available_version: event.version,
          download_percent: 100,
          release_notes: normalizeReleaseNotes(event.notes) ?? this.#state.release_notes,
        });
        break;
      case "error":
        // Errors may also come after `quitAndInstall` has returned true, and then the overlay has
        // to go and another attempt must be possible. With no installation pending, this changes
        // nothing.
        this.#cancelPendingInstall();
        this.#fail(event.error, "Update check failed");
    }
  }

  /**
   * The disposer is taken out of its field before it runs, so it runs once at most, even if it
   * throws.
   */
  #cancelPendingInstall(): void {
    this.#installing = false;
    const dispose = this.#disposeOverlay;
    this.#disposeOverlay = undefined;
    try {
      dispose?.();
    } catch (error) {
      console.warn("[updater] the overlay did not end:", error);
    }
  }

  /**
   * Picks the message in order: the text for a known reason, the error's own message, then
   * `otherwise`. An `Error` with an empty message during a check thus shows "Update check failed".
   */
  #fail(error: unknown, otherwise: string): void {
    const reason = reasonOf(error);
    const message = error instanceof Error ? error.message : "";
    this.#patch({
      status: "error",
      error_message: reason ? shellText(reason) : message || otherwise,
      feed_expired: error instanceof ExpiredFeedError,
    });
  }

  #patch(change: Partial<UpdateState>): void {
    // The state is replaced before listeners are told, so one that asks for a snapshot in its
    // callback sees the new values.
    this.#state = { ...this.#state, ...change };
    this.#changed.fire(this.getSnapshot());
  }
}

/** The text for a failure that the person can do something about. */
function reasonOf(error: unknown) {
  if (error instanceof ExpiredFeedError) return "desktop.update.feed_expired";
  // What was to be fetched didn't come, or broke off, or a network's own page came instead.
  if (error instanceof TypeError || error instanceof SyntaxError) return "desktop.error.offline";
  // Undefined sends `#fail` on to the error's own message.
  return isDiskFull(error) ? "desktop.error.disk_full" : undefined;
}
