/*
 * Turns bus signals about sleep and locked screens into plain true or false calls. Sleep is heard
 * on the system bus, or told by the clock without one; locks need the session bus, and without it
 * nothing is told.
 */
import { clockSession, type SessionEvents } from "./clock-session.ts";
import type { MessageBus } from "./message-bus.ts";

const sleep = { interface: "org.freedesktop.login1.Manager", member: "PrepareForSleep" };
/** Desktops name the same signal after themselves. */
const screenLocks = ["freedesktop", "gnome", "cinnamon", "mate", "xfce"].map((desktop) => ({
  interface: `org.${desktop}.ScreenSaver`,
  member: "ActiveChanged",
}));

export function busSession(
  session: MessageBus | undefined,
  system: MessageBus | undefined,
): SessionEvents {
  return {
    onSleep: system ? (tell) => listen(system, [sleep], tell) : clockSession.onSleep,
    onLock: (tell) => listen(session, screenLocks, tell),
  };
}

/** Each of these signals carries one truth value: on or off. */
function listen(
  bus: MessageBus | undefined,
  signals: readonly (typeof sleep)[],
  tell: (isOn: boolean) => void,
): void {
  // A missing or different first value counts as off.
  for (const signal of signals) bus?.on(signal, ({ body = [] }) => tell(body[0] === true));
}
