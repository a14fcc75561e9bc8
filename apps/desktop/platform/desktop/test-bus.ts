// A message bus of a test's own, with a desktop on it that shows notices.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import dbus, {
  type MessageBus as Bus,
  type DefinedInterface,
  defineInterface,
  variantValue,
} from "dbus-native";

export interface ShownNotice {
  readonly icon: string;
  readonly summary: string;
  readonly body: string;
  /** Keys and labels of what the notice offers, in turn. */
  readonly actions: readonly string[];
  /** The entry of the program that it is from. */
  readonly program: unknown;
  /** The name of its sound. */
  readonly sound: unknown;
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

/** A panel that shows icons: it reads the one that registers, and asks for its menu. */
export async function startTestPanel(desktop: Bus) {
  type Icon = readonly [owner: string, path: string];
  let register: (icon: Icon) => void;
  const registered = new Promise<Icon>((resolve) => {
    register = resolve;
  });
  const watcher = defineInterface({
    name: "org.kde.StatusNotifierWatcher",
    methods: {
      RegisterStatusNotifierItem: {
        in: { service: "s" },
        handler: ({ service }, { sender = "" }) => register([sender, service]),
      },
    },
  });
  await desktop.export("/StatusNotifierWatcher", watcher);
  await desktop.ownName("org.kde.StatusNotifierWatcher");
  const read = async (name: string): Promise<string> => {
    const item = await desktop.getInterface(...(await registered), "org.kde.StatusNotifierItem");
    return dbus.variantValue(await item.$readProp(name));
  };
  const ask = async (member: string, signature: string, body: readonly unknown[]) => {
    const [destination] = await registered;
    const menu = { destination, path: await read("Menu"), interface: "com.canonical.dbusmenu" };
    return desktop.invoke({ ...menu, member, signature, body: [...body] });
  };
  return {
    read,
    menu: async () => JSON.stringify(await ask("GetLayout", "iias", [0, -1, []])),
    click: (item: number) => ask("Event", "isvu", [item, "clicked", ["s", ""], 0]),
    /** As panels do that tell of all at once. */
    clickTogether: async (...items: readonly number[]) => {
      await ask("AboutToShowGroup", "ai", [[0]]);
      const events = items.map((item) => [item, "clicked", ["s", ""], 0]);
      return ask("EventGroup", "a(isvu)", [events]);
    },
    /** As panels do that draw no menu. */
    activate: async () => {
      const [destination, path] = await registered;
      const icon = { destination, path, interface: "org.kde.StatusNotifierItem" };
      return desktop.invoke({ ...icon, member: "Activate", signature: "ii", body: [0, 0] });
    },
  };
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
          app: "s",
          replaces: "u",
          icon: "s",
          summary: "s",
          body: "s",
          actions: "as",
          hints: "a{sv}",
          expires: "i",
        },
        out: { id: "u" },
        handler({ icon, summary, body, actions, hints }) {
          const told = new Map<string, unknown>(hints);
          const program = variantValue(told.get("desktop-entry"));
          const sound = variantValue(told.get("sound-name"));
          return shown.push({ icon, summary, body, actions, program, sound });
        },
      },
    },
    signals: {
      ActivationToken: { args: { id: "u", token: "s" } },
      ActionInvoked: { args: { id: "u", key: "s" } },
      NotificationClosed: { args: { id: "u", reason: "u" } },
    },
  });
  return service;
}
