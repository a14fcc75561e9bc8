import type { Off } from "../host.ts";
import { clockSession, type SessionEvents } from "./clock-session.ts";
import type { MessageBus } from "./message-bus.ts";

const sleep = { interface: "org.freedesktop.login1.Manager", member: "PrepareForSleep" };
/** Desktops name the same signal after themselves. */
const screenSavers = ["freedesktop", "gnome", "cinnamon", "mate", "xfce"].map(
  (desktop) => `org.${desktop}.ScreenSaver`,
);

export class BusSession implements SessionEvents {
  readonly #session: MessageBus | undefined;
  readonly #system: MessageBus | undefined;

  constructor(session: MessageBus | undefined, system: MessageBus | undefined) {
    this.#session = session;
    this.#system = system;
  }

  onSuspend = (callback: () => void): Off => listen(this.#system, [sleep], true, callback);

  onResume = (callback: () => void): Off =>
    this.#system
      ? listen(this.#system, [sleep], false, callback)
      : clockSession().onResume(callback);

  onLock = (callback: () => void): Off => this.#listenToScreen(true, callback);
  onUnlock = (callback: () => void): Off => this.#listenToScreen(false, callback);

  #listenToScreen(locked: boolean, callback: () => void): Off {
    const signals = screenSavers.map((name) => ({ interface: name, member: "ActiveChanged" }));
    return listen(this.#session, signals, locked, callback);
  }
}

/** Each of these signals carries one truth value: on or off. */
function listen(
  bus: MessageBus | undefined,
  signals: readonly { readonly interface: string; readonly member: string }[],
  wanted: boolean,
  callback: () => void,
): Off {
  const offs = signals.map((signal) =>
    bus?.on(signal, ({ body = [] }) => {
      if (body[0] === wanted) callback();
    }),
  );
  return () => {
    for (const off of offs) off?.();
  };
}
