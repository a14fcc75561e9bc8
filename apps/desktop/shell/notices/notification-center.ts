// Shows what the core finds worth a notice, one for each conversation, and tells
// the core which window people look at, so that it can decide.

import type { NotificationDue } from "@orvane/protocol/core-events";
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

export class NotificationCenter {
  /** Banners by workspace and conversation. */
  readonly #banners = new Map<string, Notice>();
  #focused: string | null = null;
  #locked = false;

  readonly #parts: NotificationParts;

  constructor(parts: NotificationParts) {
    this.#parts = parts;
  }

  install(): void {
    const { app, system } = this.#parts.host;
    const idOf = ({ page }: HostWindow) => this.#parts.windowManager.kernelWindowId(page);
    // What arrives in the focused window counts as read, and is told by no notice.
    app.onWindowFocus((window) => {
      const isReading = this.#parts.windowManager.showsMessages(window);
      this.#reportFocus({ focused: isReading ? idOf(window) : null });
    });
    app.onWindowBlur((window) => {
      if (!window.isDestroyed() && idOf(window) === this.#focused)
        this.#reportFocus({ focused: null });
    });
    system.onScreenLock(() => this.#reportFocus({ locked: true }));
    system.onScreenUnlock(() => this.#reportFocus({ locked: false }));
  }

  notify(due: NotificationDue): void {
    const { notices } = this.#parts.host;
    const { workspaceId, convStreamId } = due;
    const key = `${workspaceId}/${convStreamId ?? ""}`;
    const notice = notices.create({ ...wording(due), action: shellText("desktop.quick_ask.open") });
    const forget = () => {
      if (this.#banners.get(key) === notice) this.#banners.delete(key);
    };
    notice.onClose(forget);
    notice.onClick(() => {
      forget();
      this.#parts.core.notificationOpened(convStreamId ?? null);
      this.#open(workspaceId, convStreamId);
    });
    this.#banners.get(key)?.close();
    this.#banners.set(key, notice);
    notice.show();
  }

  /** The number stands on the icon in a Mac's Dock. Elsewhere nothing shows it. */
  setUnreadCount(count: number): void {
    this.#parts.host.app.setBadge(count <= 0 ? "" : count > 99 ? "99+" : String(count));
  }

  closeAll(): void {
    for (const notice of [...this.#banners.values()]) notice.close();
    this.#banners.clear();
  }

  #open(workspaceId: string, convStreamId: string | undefined): void {
    if (convStreamId !== undefined && this.#parts.windowManager.focusDetached(convStreamId)) return;
    this.#parts.onNavigate({ workspaceId, ...(convStreamId !== undefined && { convStreamId }) });
  }

  #reportFocus(change: { focused?: string | null; locked?: boolean }): void {
    if (change.focused !== undefined) this.#focused = change.focused;
    this.#locked = change.locked ?? this.#locked;
    this.#parts.core.windowFocused(this.#locked ? null : this.#focused);
  }
}

function wording({ kind, count = 0, name = "", preview = "" }: NotificationDue) {
  const text = stripPreviewMarkup(preview);
  const title = kind === "many" ? shellText("desktop.notification.many", { count }) : name;
  switch (kind) {
    case "mention":
      return { title, body: shellText("desktop.notification.mentioned", { preview: text }).trim() };
    case "question":
      return { title, body: shellText("desktop.notification.question") };
    case "failure":
      return { title, body: shellText("desktop.error.generic") };
    default:
      return { title, body: text };
  }
}
