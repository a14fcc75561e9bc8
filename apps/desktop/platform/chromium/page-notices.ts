// Notices where no desktop of ours shows them: the browser raises its own, which the
// system shows as the browser's. A page has to ask for them, so the relay in one does; what
// comes before the first page waits for it.

import { Signal } from "@orvane/protocol/signal";
import type { Notice, Notices, NoticeText } from "../host.ts";
import type { OfKind, RelayReport } from "../page/relay-messages.ts";
import type { DevToolsSession } from "./devtools.ts";
import type { ChromiumWindow } from "./window.ts";

export class PageNotices implements Notices {
  #lastNotice = 0;
  readonly #shown = new Map<number, { clicked: Signal; closed: Signal }>();
  readonly #waiting = new Map<number, () => void>();

  readonly #browser: () => Promise<DevToolsSession>;
  /** One whose page may ask for notices, if there is any yet. */
  readonly #window: () => ChromiumWindow | undefined;

  constructor(browser: () => Promise<DevToolsSession>, window: () => ChromiumWindow | undefined) {
    this.#browser = browser;
    this.#window = window;
  }

  create({ title, body }: NoticeText): Notice {
    this.#lastNotice += 1;
    const notice = this.#lastNotice;
    const clicked = new Signal();
    const closed = new Signal();
    let owner: ChromiumWindow | undefined;
    return {
      show: () => {
        this.#shown.set(notice, { clicked, closed });
        this.#waiting.set(notice, () => {
          owner = this.#window();
          if (!owner) return;
          this.#waiting.delete(notice);
          this.#show(owner, { notice, title, body }).catch((error) => {
            console.warn("[Windows] a notice was not shown:", error);
            this.reported({ notice, event: "closed" });
          });
        });
        this.showWaiting();
      },
      close: () => {
        if (this.#waiting.delete(notice)) this.reported({ notice, event: "closed" });
        else owner?.page.relays.order({ kind: "closeNotice", notice });
      },
      onClick: clicked.on,
      onClose: closed.on,
    };
  }

  /** A page is there that can show them. */
  showWaiting(): void {
    for (const show of [...this.#waiting.values()]) show();
  }

  reported({ notice, event }: Omit<OfKind<RelayReport, "notice">, "kind">): void {
    const shown = this.#shown.get(notice);
    if (event === "closed") this.#shown.delete(notice);
    shown?.[event].fire();
  }

  async #show(
    window: ChromiumWindow,
    notice: { readonly notice: number; readonly title: string; readonly body: string },
  ): Promise<void> {
    const browser = await this.#browser();
    await browser.call("Browser.setPermission", {
      permission: { name: "notifications" },
      setting: "granted",
      origin: new URL(window.page.url()).origin,
    });
    window.page.relays.order({ kind: "notice", ...notice });
  }
}
