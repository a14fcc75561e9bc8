// A message bus of a test's own, with a desktop on it that shows notices.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import dbus, { type DefinedInterface, defineInterface } from "dbus-native";

export interface ShownNotice {
  readonly summary: string;
  readonly body: string;
}

export async function startTestBus() {
  const folder = mkdtempSync(join(tmpdir(), "orvane-bus-"));
  const broker = dbus.createBroker();
  const address = await new Promise<string>((resolve, reject) =>
    broker.listen({ socket: join(folder, "bus") }, (error, at) =>
      error ? reject(error) : resolve(at),
    ),
  );
  const desktop = dbus.createClient({ busAddress: address });
  const end = async () => {
    await desktop.close();
    broker.close();
    rmSync(folder, { recursive: true, force: true });
  };
  return { address, desktop, end };
}

/** `known` are the kinds of text that the desktop says it can show. */
export function noticeService(
  shown: ShownNotice[],
  known: readonly string[] = ["body"],
): DefinedInterface {
  const service: DefinedInterface = defineInterface({
    name: "org.freedesktop.Notifications",
    methods: {
      GetCapabilities: { out: { known: "as" }, handler: () => known },
      CloseNotification: {
        in: { id: "u" },
        handler: ({ id }) => service.emit.NotificationClosed?.(id, 3),
      },
      Notify: {
        in: {
          ...{ app: "s", replaces: "u", icon: "s", summary: "s", body: "s" },
          ...{ actions: "as", hints: "a{sv}", expires: "i" },
        },
        out: { id: "u" },
        handler: ({ summary, body }) => shown.push({ summary, body }),
      },
    },
    signals: {
      ActionInvoked: { args: { id: "u", key: "s" } },
      NotificationClosed: { args: { id: "u", reason: "u" } },
    },
  });
  return service;
}
