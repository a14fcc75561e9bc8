// Whether somebody listens to their windows, or has another program work them.

import type { MessageBus } from "./message-bus.ts";

const NO_AUTO_START = 2;

const status = {
  destination: "org.a11y.Bus",
  path: "/org/a11y/bus",
  interface: "org.freedesktop.DBus.Properties",
  member: "Get",
  signature: "ss",
  body: ["org.a11y.Status", "IsEnabled"],
  // Where there is none, the service isn't started for this question.
  flags: NO_AUTO_START,
} as const;

export async function hasScreenReader(bus: MessageBus): Promise<boolean> {
  const { variantValue } = await import("dbus-native");
  const answer = await bus.call(status).catch(() => undefined);
  return answer !== undefined && variantValue(answer) === true;
}
