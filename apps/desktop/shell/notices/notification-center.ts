// Shows what the core finds worth a notice, one for each conversation, and tells
// the core which window people look at, so that it can decide.

import { basename, dirname } from "node:path";
import type { CoreEvents, NotificationDue } from "@orvane/protocol/core-events";
import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { HostWindow, Notice, WindowHost } from "../../platform/host.ts";
import type { CoreHost } from "../core/core-host.ts";
import { shellText } from "../texts.ts";
import type { WindowManager } from "../windows/window-manager.ts";

export interface NotificationParts {
  readonly host: Pick<WindowHost, "app" | "notices" | "system">;
  readonly windowManager: Pick<WindowManager, "kernelWindowId" | "showsMessages" | "focusDetached">;
  readonly core: Pick<CoreHost, "windowFocused" | "notificationOpened">;
  readonly onNavigate: (place: NavigateToPayload) => void;
}

interface Banner {
  readonly notice: Notice;
  /** The conversations that it tells of, but for those that were read since. */
  readonly unread: Set<string>;
}

/** Desktops show them one after the other. What is older still stands in the inbox. */
const MOST_BANNERS = 20;

export class NotificationCenter {
  /** Banners by account, workspace and conversation. */
  readonly #banners = new Map<string, Banner>();
  #accountInUse: string | null = null;
  /**
   * Windows that said they have the focus, the latest at the end. Each tells by itself, a busy one
   * late: it may take the focus and lose it when another has long had it back.
   */
  #focused: readonly HostWindow[] = [];
  #locked = false;

  readonly #parts: NotificationParts;

  constructor(parts: NotificationParts) {
    this.#parts = parts;
  }

  install(): void {
    const { app, system } = this.#parts.host;
    app.onWindowFocus((window) => {
      this.#focused = [...this.#without(window), window];
      this.#reportFocus();
    });
    app.onWindowBlur((window) => {
      const hadIt = this.#focused.at(-1) === window;
      this.#focused = this.#without(window);
      if (hadIt) this.#reportFocus();
    });
    system.onScreenLock((isLocked) => {
      this.#locked = isLocked;
      this.#reportFocus();
    });
  }

  notify(due: NotificationDue): void {
    const { notices } = this.#parts.host;
    const { accountKey, convStreamId, conversations = [due] } = due;
    const key = bannerKey(due);
    const notice = notices.create({ ...wording(due), action: shellText("desktop.quick_ask.open") });
    const forget = () => {
      if (this.#banners.get(key)?.notice === notice) this.#banners.delete(key);
    };
    notice.onClose(forget);
    notice.onClick(() => {
      forget();
      this.#parts.core.notificationOpened(convStreamId ?? null, accountKey);
      this.#open(due);
    });
    const isFull = !this.#banners.has(key) && this.#banners.size >= MOST_BANNERS;
    const [replaced = key] = isFull ? this.#banners.keys() : [];
    this.#banners.get(replaced)?.notice.close();
    this.#banners.delete(replaced);
    const unread = new Set(conversations.map((one) => bannerKey({ ...one, accountKey })));
    this.#banners.set(key, { notice, unread });
    notice.show();
  }

  /** Each leads to its folder. */
  tellOfMoved(paths: readonly string[]): void {
    const { notices, system } = this.#parts.host;
    for (const path of paths) {
      const folder = basename(dirname(path));
      const body = shellText("desktop.notification.moved", { folder });
      const action = shellText("desktop.quick_ask.open");
      const notice = notices.create({ title: basename(path), body, action, stays: true });
      notice.onClick(() => system.revealPath(path));
      notice.show();
    }
  }

  /** The number stands on the icon in a Mac's Dock. Elsewhere nothing shows it. */
  setUnreadCount(count: number): void {
    this.#parts.host.app.setBadge(count <= 0 ? "" : count > 99 ? "99+" : String(count));
  }

  /** The conversation was read without the notice, or can't be read any more. */
  closeFor(over: CoreEvents["notification_over"]): void {
    const wanted = bannerKey(over);
    const isOver = (key: string) =>
      over.convStreamId === undefined ? key.startsWith(wanted) : key === wanted;
    for (const { notice, unread } of [...this.#banners.values()]) {
      for (const key of unread) if (isOver(key)) unread.delete(key);
      if (unread.size === 0) notice.close();
    }
  }

  /** Of several accounts one is in use. Nobody is told any more of those that have left. */
  accountsChanged(accountKeys: readonly string[], inUse: string | null): void {
    this.#accountInUse = inUse;
    for (const [key, { notice }] of [...this.#banners]) {
      const [owner = ""] = key.split("/", 1);
      if (owner !== "" && !accountKeys.includes(owner)) notice.close();
    }
  }

  closeAll(): void {
    for (const { notice } of [...this.#banners.values()]) notice.close();
    this.#banners.clear();
  }

  #open({ accountKey, workspaceId, convStreamId, message }: NotificationDue): void {
    const { windowManager, onNavigate } = this.#parts;
    // The window of an account that isn't in use shows nothing but that.
    const isShown = accountKey === undefined || accountKey === this.#accountInUse;
    if (
      isShown &&
      convStreamId !== undefined &&
      windowManager.focusDetached(convStreamId, message, accountKey)
    )
      return;
    const place = message ?? (convStreamId !== undefined && { convStreamId });
    onNavigate({ ...(accountKey !== undefined && { accountKey }), workspaceId, ...place });
  }

  #without(window: HostWindow): HostWindow[] {
    return this.#focused.filter((other) => other !== window && !other.isDestroyed());
  }

  /** What arrives in the focused window counts as read, and is told by no notice. */
  #reportFocus(): void {
    const { windowManager, core } = this.#parts;
    const window = this.#focused.at(-1);
    const isReading = !this.#locked && window && windowManager.showsMessages(window);
    core.windowFocused(isReading ? windowManager.kernelWindowId(window.page) : null);
  }
}

function bannerKey({
  accountKey = "",
  workspaceId,
  convStreamId = "",
}: CoreEvents["notification_over"]): string {
  return `${accountKey}/${workspaceId}/${convStreamId}`;
}

function wording({ kind, count = 0, name = "", preview = "" }: NotificationDue) {
  const text = stripPreviewMarkup(preview);
  const title = kind === "many" ? shellText("desktop.notification.many", { count }) : name;
  switch (kind) {
    case "mention":
      return { title, body: shellText("desktop.notification.mentioned", { preview: text }).trim() };
    case "question":
      return { title, body: shellText("desktop.notification.question") };
    case "unanswered":
      return { title, body: shellText("desktop.turn_error.unanswered") };
    case "failure":
      return { title, body: shellText("desktop.error.generic") };
    default:
      return { title, body: text };
  }
}
