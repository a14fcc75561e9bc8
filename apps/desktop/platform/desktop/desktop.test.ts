import dbus, { type MessageBus as Bus, defineInterface } from "dbus-native";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { BusNotices } from "./bus-notices.ts";
import { BusSession } from "./bus-session.ts";
import { BusTray } from "./bus-tray.ts";
import { MessageBus } from "./message-bus.ts";
import { Portal } from "./portal.ts";
import { choosePlace } from "./portal-files.ts";
import { PortalKeys } from "./portal-keys.ts";
import { hasScreenReader } from "./screen-reader.ts";
import { noticeService, type ShownNotice, startTestBus, startTestPanel } from "./test-bus.ts";

let testBus: Awaited<ReturnType<typeof startTestBus>>;
let desktop: Bus;
let bus: MessageBus;
beforeAll(async () => {
  testBus = await startTestBus();
  desktop = testBus.desktop;
  bus = new MessageBus(testBus.address);
});
afterAll(async () => {
  await bus.leave();
  await testBus.end();
});

test.each([
  ["a desktop that reads markup", ["body", "body-markup"], "&lt;b&gt;Hi&lt;/b&gt; &amp; bye"],
  ["a desktop that shows plain text", ["body"], "<b>Hi</b> & bye"],
])(
  "%s shows a notice's text as it is, and tells of its click and end",
  async (_name, known, text) => {
    const shown: ShownNotice[] = [];
    const daemon = noticeService(shown, known);
    const offered = await desktop.export("/org/freedesktop/Notifications", daemon);
    const name = await desktop.ownName("org.freedesktop.Notifications");
    const sender = { id: "app.orvane", name: "Orvane", icon: "/icons/app.svg" };
    const notices = new BusNotices(bus, () => sender);
    const notice = notices.create({
      title: "Ada",
      body: "<b>Hi</b> & bye",
      action: "Open",
    });
    const clicked = vi.fn(() => notices.leave);
    const closed = vi.fn();
    notice.onClick(clicked);
    notice.onClose(closed);
    notice.show();
    const actions = ["default", "Open"];
    const { id: program, icon } = sender;
    const expected = { icon, summary: "Ada", body: text, actions, program };
    await vi.waitFor(() => expect(shown).toEqual([expected]));
    await vi.waitFor(() => {
      daemon.emit.ActionInvoked?.(1, "default");
      expect(clicked).toHaveBeenCalled();
    });
    expect(clicked).toHaveLastReturnedWith(undefined);
    daemon.emit.ActivationToken?.(1, "token");
    daemon.emit.ActionInvoked?.(1, "default");
    await vi.waitFor(() => expect(clicked).toHaveLastReturnedWith("token"));
    expect(notices.leave).toBeUndefined();
    notice.close();
    await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
    await name.release();
    await offered.remove();
  },
);

test("a panel that starts later gets the icon's menu, and a chosen item acts", async () => {
  const told = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const icon = new BusTray(bus, () => "Orvane").create("/icons/trayTemplate.png", true);
  await vi.waitFor(() => expect(told).toHaveBeenCalled());
  const panel = await startTestPanel(desktop);
  const open = vi.fn();
  const quit = vi.fn();
  const drawnAnew = vi.fn();
  bus.on({ interface: "org.kde.StatusNotifierItem", member: "NewIcon" }, drawnAnew);
  await vi.waitFor(async () => {
    const look = ["org.freedesktop.appearance", "color-scheme", ["u", 1]];
    const settings = "org.freedesktop.portal.Settings";
    desktop.sendSignal("/", settings, "SettingChanged", "ssv", look);
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(drawnAnew).toHaveBeenCalled();
  });
  icon.setMenu([
    { label: "Open", accelerator: "Control+Shift+Space", click: open },
    { type: "separator" },
    { label: "Quit", click: quit },
  ]);
  expect(await panel.read("IconName")).toBe("trayTemplate-symbolic");
  expect(await panel.menu()).toMatch(/Open.*Control","Shift","space".*separator.*Quit/);
  await panel.click(3);
  expect(quit).toHaveBeenCalledOnce();
  await panel.clickTogether(3);
  expect(quit).toHaveBeenCalledTimes(2);
  await panel.activate();
  expect(open).toHaveBeenCalledOnce();
  icon.destroy();
});

/** Answers a question to the portal as the desktop does, and returns the question's path. */
function respond(
  sender: string,
  options: readonly [string, unknown][],
  code: number,
  results: unknown,
): string {
  const token = dbus.variantValue(new Map(options).get("handle_token"));
  const path = `/org/freedesktop/portal/desktop/request/${sender.slice(1).replaceAll(".", "_")}/${token}`;
  const answer = "org.freedesktop.portal.Request";
  desktop.sendSignal(path, answer, "Response", "ua{sv}", [code, results]);
  return path;
}

test("the desktop asks where to save, with title, folder, name and kinds", async () => {
  const asked: unknown[] = [];
  const place = [["uris", ["as", ["file:///home/ada/My%20report.zip"]]]];
  // A place, then the button for none, and a dialog that was closed.
  const answers: [code: number, results: unknown][] = [
    [0, place],
    [1, []],
    [2, []],
  ];
  const files = defineInterface({
    name: "org.freedesktop.portal.FileChooser",
    methods: {
      SaveFile: {
        in: { parent: "s", title: "s", options: "a{sv}" },
        out: { handle: "o" },
        handler({ title, options }, { sender = "" }) {
          const given = new Map<string, unknown>(options);
          const value = (name: string) => dbus.variantValue(given.get(name));
          asked.push([title, value("current_name"), String(value("current_folder"))]);
          asked.push(value("filters"));
          return respond(sender, options, ...(answers.shift() ?? [2, []]));
        },
      },
    },
  });
  const offered = await desktop.export("/org/freedesktop/portal/desktop", files);
  const name = await desktop.ownName("org.freedesktop.portal.Desktop");
  const options = {
    title: "Export",
    defaultPath: "/home/ada/report.zip",
    filters: [{ name: "Zip", extensions: ["zip"] }],
  };
  const portal = new Portal(bus, () => "app.orvane.desktop");
  expect(await choosePlace(portal, options)).toBe("/home/ada/My report.zip");
  expect(await choosePlace(portal, options)).toBeNull();
  expect(await choosePlace(portal, options)).toBeNull();
  expect(asked.slice(0, 2)).toEqual([
    ["Export", "report.zip", "/home/ada\0"],
    [["Zip", [[0, "*.zip"]]]],
  ]);
  await name.release();
  await offered.remove();
});

test("under Wayland the desktop's portal holds a chord, tells of it, and may decline", async () => {
  const closed = vi.fn();
  const bound: unknown[] = [];
  const sessions: unknown[] = [];
  let answer = 0;
  /** KDE 5 gives chords with the session. Of one that another program has, it names no keys. */
  let keysOfKde: string | undefined;
  const session = "/org/freedesktop/portal/desktop/session/1";
  const shortcuts = defineInterface({
    name: "org.freedesktop.portal.GlobalShortcuts",
    methods: {
      CreateSession: {
        in: { options: "a{sv}" },
        out: { handle: "o" },
        handler({ options }, { sender = "" }) {
          const given = new Map<string, never>(options);
          sessions.push(dbus.variantValue(given.get("session_handle_token")));
          const [[id]] = dbus.variantValue(given.get("shortcuts")) as [[string]];
          const held = [[id, [["trigger_description", ["s", keysOfKde]]]]];
          return respond(sender, options, answer, [
            ["session_handle", ["s", session]],
            ...(keysOfKde === undefined ? [] : [["shortcuts", ["a(sa{sv})", held]]]),
          ]);
        },
      },
      BindShortcuts: {
        in: { session: "o", shortcuts: "a(sa{sv})", parent: "s", options: "a{sv}" },
        out: { handle: "o" },
        handler({ shortcuts, options }, { sender = "" }) {
          const [[id, wanted]] = shortcuts;
          bound.push([
            id,
            ...wanted.map(([, value]: [string, unknown]) => dbus.variantValue(value)),
          ]);
          const given = [[id, [["description", ["s", "Quick Ask"]]]]];
          return respond(sender, options, answer, [["shortcuts", ["a(sa{sv})", given]]]);
        },
      },
    },
    signals: { Activated: { args: { session: "o", id: "s", time: "t", options: "a{sv}" } } },
  });
  const portalSession = defineInterface({
    name: "org.freedesktop.portal.Session",
    methods: { Close: { handler: closed } },
  });
  await desktop.export("/org/freedesktop/portal/desktop", shortcuts);
  await desktop.export(session, portalSession);
  await desktop.ownName("org.freedesktop.portal.Desktop");

  const portal = new Portal(bus, () => "app.orvane.desktop");
  const keys = new PortalKeys(bus, portal, () => "Orvane Dev");
  const pressed = vi.fn();
  const chord = "CommandOrControl+Shift+Space";
  expect(await keys.register(chord, pressed, "Quick Ask")).toBe(true);
  expect(bound).toEqual([[chord, "Quick Ask", "CTRL+SHIFT+space"]]);
  shortcuts.emit.Activated?.(session, "another", 0, []);
  shortcuts.emit.Activated?.(session, chord, 0, []);
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledOnce());
  keys.unregister(chord);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
  for (const isOurs of [true, false]) {
    keysOfKde = isOurs ? "Ctrl+Shift+Space" : "";
    expect(await keys.register(chord, pressed, "Quick Ask")).toBe(isOurs);
    keys.unregister(chord);
  }
  expect(bound).toHaveLength(1);
  expect(new Set(sessions)).toEqual(new Set(["Orvane_Dev"]));
  keysOfKde = undefined;
  answer = 1;
  expect(await keys.register(chord, pressed, "Quick Ask")).toBe(false);
});

test("a locked screen and sleep are heard", async () => {
  const session = new BusSession(bus, bus);
  const heard: string[] = [];
  session.onLock(() => heard.push("lock"));
  session.onUnlock(() => heard.push("unlock"));
  session.onSuspend(() => heard.push("suspend"));
  session.onResume(() => heard.push("resume"));
  const tell = (path: string, from: string, member: string, on: boolean) =>
    desktop.sendSignal(path, from, member, "b", [on]);
  // Until the bus knows who listens, signals reach nobody.
  await vi.waitFor(async () => {
    tell("/org/gnome/ScreenSaver", "org.gnome.ScreenSaver", "ActiveChanged", true);
    tell("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep", true);
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(heard).toEqual(expect.arrayContaining(["lock", "suspend"]));
  });
  heard.length = 0;
  tell("/org/gnome/ScreenSaver", "org.gnome.ScreenSaver", "ActiveChanged", false);
  tell("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep", false);
  await vi.waitFor(() => expect(heard).toEqual(["unlock", "resume"]));
});

test("a screen reader is known by what its desktop says, and nobody waits where there is none", async () => {
  expect(await hasScreenReader(bus)).toBe(false);
  const service = defineInterface({
    name: "org.a11y.Status",
    properties: { IsEnabled: { type: "b", get: () => true } },
  });
  await desktop.export("/org/a11y/bus", service);
  await desktop.ownName("org.a11y.Bus");
  expect(await hasScreenReader(bus)).toBe(true);
});
