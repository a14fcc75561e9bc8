/*
 * Shows notices through the desktop's notification service and brings clicks and ends back to
 * whoever made them. A notice's show() sends its text once and files its two signals under the
 * number that the service answers with. One listener, set up by the first show, looks that number
 * up for each signal from the service. A token that arrives ahead of a click can be read in
 * `leave` only while that click is answered.
 */
import { Signal } from "@orvane/protocol/signal";
import type { Notice, Notices, NoticeText } from "../host.ts";
import type { MessageBus } from "./message-bus.ts";
import type { Applicant } from "./services.ts";

const service = {
  destination: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.freedesktop.Notifications",
} as const;

export class BusNotices implements Notices {
  readonly #shown = new Map<number, { clicked: Signal; closed: Signal }>();
  #listens = false;
  /** The desktop's leave to come forward, for the next click on one notice. */
  #vouched: { readonly id: number; readonly token: string } | undefined;
  /** That leave, while its click is answered. */
  leave: string | undefined;

  readonly #bus: MessageBus;
  readonly #sender: () => Applicant;

  constructor(bus: MessageBus, sender: () => Applicant) {
    this.#bus = bus;
    this.#sender = sender;
  }

  create(text: NoticeText): Notice {
    const clicked = new Signal();
    const closed = new Signal();
    let shown: Promise<number> | undefined;
    return {
      show: () => {
        // However often show() is called, Notify goes out once. close() waits for the same
        // promise, as it needs the number.
        shown ??= this.#show(text);
        shown.then(
          (id) => this.#shown.set(id, { clicked, closed }),
          (error) => {
            console.warn("[Desktop] a notice was not shown:", error);
            closed.fire();
          },
        );
      },
      close: () =>
        void shown
          ?.then((id) =>
            this.#bus.call({ ...service, member: "CloseNotification", signature: "u", body: [id] }),
          )
          .catch(() => undefined),
      onClick: clicked.on,
      onClose: closed.on,
    };
  }

  async #show({ title, body, action, stays }: NoticeText): Promise<number> {
    this.#listen();
    // Another program may show them since the last one.
    const known = await this.#bus.call({ ...service, member: "GetCapabilities" });
    const readsMarkup = Array.isArray(known) && known.includes("body-markup");
    const text = readsMarkup ? escapeMarkup(body) : body;
    const { id: entry, name, icon } = this.#sender();
    // KDE lists what nobody has seen in time only for programs that it knows.
    const hints = [
      ["desktop-entry", ["s", entry]],
      // GNOME is silent unless a notice names its sound.
      ["sound-name", ["s", "message-new-instant"]],
    ];
    const id = await this.#bus.call({
      ...service,
      member: "Notify",
      signature: "susssasa{sv}i",
      body: [name, 0, icon, title, text, ["default", action], hints, stays ? 0 : -1],
    });
    return Number(id);
  }

  #listen(): void {
    if (this.#listens) return;
    this.#listens = true;
    this.#bus.on(service, ({ member, body = [] }) => {
      const id = Number(body[0]);
      const notice = this.#shown.get(id);
      // The token comes in a signal of its own before the click, so it is kept with its number:
      // one for notice 4 does not serve a click on notice 5.
      if (member === "ActivationToken") this.#vouched = { id, token: String(body[1]) };
      if (member === "ActionInvoked") {
        this.leave = this.#vouched?.id === id ? this.#vouched.token : undefined;
        notice?.clicked.fire();
        // Handlers must read `leave` before fire() returns.
        this.leave = undefined;
      }
      if (member !== "NotificationClosed") return;
      // The number is forgotten here, so a repeated end finds no notice and fires nothing.
      this.#shown.delete(id);
      notice?.closed.fire();
    });
  }
}

function escapeMarkup(text: string): string {
  // The ampersand goes first: otherwise "<" would become "&lt;" and then "&amp;lt;".
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
