/*
 * Raises a browser notification for a notice order and keeps it under the host's number until it
 * ends, so that a later order can close it.
 */
import type { HostOrder, OfKind, RelayReport } from "./relay-messages.ts";

/** The browser's own notices, raised for the host. */
export class PageNotices {
  readonly #shown = new Map<number, Notification>();

  readonly #report: (report: RelayReport) => void;

  constructor(report: (report: RelayReport) => void) {
    this.#report = report;
  }

  show({ notice, title, body }: OfKind<HostOrder, "notice">): void {
    const shown = new Notification(title, { body });
    const ended = () => {
      this.#shown.delete(notice);
      this.#report({ kind: "notice", notice, event: "closed" });
    };
    shown.onclick = () => {
      this.#report({ kind: "notice", notice, event: "clicked" });
      // This leads to `onclose`, so the host hears "clicked" first and then "closed".
      shown.close();
    };
    shown.onclose = ended;
    // One that fails to show is reported as "closed", too.
    shown.onerror = ended;
    this.#shown.set(notice, shown);
  }

  close({ notice }: OfKind<HostOrder, "closeNotice">): void {
    this.#shown.get(notice)?.close();
  }
}
