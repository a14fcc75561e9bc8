/*
 * Runs the desktop integrations against a message bus of their own, with the tests playing the
 * services at the other end. One connection, `desktop`, exports those services and sends their
 * signals, while `bus` is the client that the tested classes use. All tests share both, so those
 * that own a well-known name and are followed by others needing it free must release it. Signals
 * sent before a listener is known to the bus are lost, which is why several are repeated until
 * they are heard.
 */
import dbus, { type MessageBus as Bus, defineInterface } from "dbus-native";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { BusNotices } from "./bus-notices.ts";
import { busSession } from "./bus-session.ts";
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
    const sender = { id: "app.orvane", name: "Orvane", icon: "/icons/app.svg" };
    const notices = new BusNotices(bus, () => sender);
    // What shows them may come later, or have crashed.
    vi.spyOn(console, "warn").mockImplementation(() => undefined);
    // Nobody owns the notification name yet, so this notice fails and must end by its onClose.
    const early = notices.create({ title: "Kim", body: "Hi", action: "Open" });
    const lost = vi.fn();
    early.onClose(lost);
    early.show();
    // The service is exported only after this failure, so that the early notice cannot reach it by
    // chance.
    await vi.waitFor(() => expect(lost).toHaveBeenCalledOnce());
    const shown: ShownNotice[] = [];
    const daemon = noticeService(shown, known);
    const offered = await desktop.export("/org/freedesktop/Notifications", daemon);
    const name = await desktop.ownName("org.freedesktop.Notifications");
    const notice = notices.create({
      title: "Ada",
      body: "<b>Hi</b> & bye",
      action: "Open",
    });
    // The spy returns what `leave` holds during the click, so its return values show the token as
    // a handler would see it.
    const clicked = vi.fn(() => notices.leave);
    const closed = vi.fn();
    notice.onClick(clicked);
    notice.onClose(closed);
    notice.show();
    const actions = ["default", "Open"];
    const { id: program, icon } = sender;
    const sound = "message-new-instant";
    const expected = { icon, summary: "Ada", body: text, actions, program, sound };
    await vi.waitFor(() => expect(shown).toEqual([expected]));
    // The service may have the notice before its number has come back to the client, and a click
    // in between finds no entry. The click is therefore repeated until one arrives.
    await vi.waitFor(() => {
      daemon.emit.ActionInvoked?.(1, "default");
      expect(clicked).toHaveBeenCalled();
    });
    // No token was sent before these clicks, so none may show up in `leave`.
    expect(clicked).toHaveLastReturnedWith(undefined);
    daemon.emit.ActivationToken?.(1, "token");
    daemon.emit.ActionInvoked?.(1, "default");
    await vi.waitFor(() => expect(clicked).toHaveLastReturnedWith("token"));
    expect(notices.leave).toBeUndefined();
    notice.close();
    await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
    // The next row begins with a notice that must fail, so the name has to be free again.
    await name.release();
    await offered.remove();
  },
);

test("a panel that starts later gets the icon's menu, and a chosen item acts", async () => {
  const told = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const tray = new BusTray(bus, () => ({ name: "Orvane", icon: "/icons/app.svg" }));
  const icon = tray.create("/icons/trayTemplate.png", true);
  // The warning tells that registering was tried without a panel. The panel started next can thus
  // only be found by its name appearing on the bus.
  await vi.waitFor(() => expect(told).toHaveBeenCalled());
  const panel = await startTestPanel(desktop);
  const open = vi.fn();
  const quit = vi.fn();
  const drawnAnew = vi.fn();
  bus.on({ interface: "org.kde.StatusNotifierItem", member: "NewIcon" }, drawnAnew);
  // A change of colours must make the icon announce itself anew. The pause gives each signal time
  // to go round before it is sent again.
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
  // Outside Cinnamon, a template picture "trayTemplate.png" is offered by its bare name with
  // "-symbolic" added.
  expect(await panel.read("IconName")).toBe("trayTemplate-symbolic");
  expect(await panel.menu()).toMatch(/Open.*Control","Shift","space".*separator.*Quit/);
  // Items are numbered from 1 in the order they are drawn, separators included: Open is 1, the
  // line is 2 and Quit is 3.
  await panel.click(3);
  expect(quit).toHaveBeenCalledOnce();
  await panel.clickTogether(3);
  expect(quit).toHaveBeenCalledTimes(2);
  // Activating the icon itself acts as the first item, which is Open.
  await panel.activate();
  expect(open).toHaveBeenCalledOnce();
  icon.destroy();
  // create() reads the desktop's name when it is called, so this has to be set before the second
  // icon.
  vi.stubEnv("XDG_CURRENT_DESKTOP", "X-Cinnamon");
  onTestFinished(() => void vi.unstubAllEnvs());
  tray.create("/icons/trayTemplate.png", true);
  // Both taking back the old icon and offering the new one go on in the background, so reading is
  // tried until "app", from "/icons/app.svg", answers.
  await vi.waitFor(async () => expect(await panel.read("IconName")).toBe("app"));
});

/** Answers a question to the portal as the desktop does, and returns the question's path. */
function respond(
  sender: string,
  options: readonly [string, unknown][],
  code: number,
  results: unknown,
): string {
  // The asker chooses this token, so it can work out the path of the answer before it asks.
  const token = dbus.variantValue(new Map(options).get("handle_token"));
  // A sender ":1.42" with the token "t" gives a path that ends in "1_42/t", as paths allow neither
  // colons nor dots.
  const path = `/org/freedesktop/portal/desktop/request/${sender.slice(1).replaceAll(".", "_")}/${token}`;
  const answer = "org.freedesktop.portal.Request";
  // The answer is sent before the handler returns the path, so whoever asks must already be
  // listening.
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
          // Options arrive as pairs of name and variant; variantValue takes the plain value out of
          // each variant.
          const given = new Map<string, unknown>(options);
          const value = (name: string) => dbus.variantValue(given.get(name));
          asked.push([title, value("current_name"), String(value("current_folder"))]);
          asked.push(value("filters"));
          // Each question takes the next answer, and any beyond the third counts as a closed
          // dialog.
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
  // The portal answers with a file URL, so "My%20report.zip" must come back as a path with a
  // space.
  expect(await choosePlace(portal, options)).toBe("/home/ada/My report.zip");
  expect(await choosePlace(portal, options)).toBeNull();
  expect(await choosePlace(portal, options)).toBeNull();
  // Each question adds two entries, so these are the first one's. The folder travels as bytes that
  // end in a zero, and the 0 before "*.zip" marks a pattern by file name.
  expect(asked.slice(0, 2)).toEqual([
    ["Export", "report.zip", "/home/ada\0"],
    [["Zip", [[0, "*.zip"]]]],
  ]);
  await name.release();
  await offered.remove();
});

interface KeysDesktop {
  /** What it says of the keys with the session, and when it is asked for them. */
  readonly created?: string;
  /**
   * When left out, the answer to BindShortcuts names no shortcuts at all.
   */
  readonly bound?: string;
  /** Of the answer to that question. */
  readonly code?: number;
  /**
   * Adds the registry and KDE's own shortcut service to the bus.
   */
  readonly isKde6?: boolean;
}

// Each row gives what register() resolves to, the keys last told to onKeys, and which portal
// questions followed CreateSession. A refusal after BindShortcuts is "declined", while a session
// that comes with an empty chord gives false. Words that cannot be read as keys, as in the Spanish
// row, still give true, but no keys.
test.each<[string, KeysDesktop, answer: unknown, keys: string | undefined, asked: string]>([
  [
    "GNOME, by an answer that it calls a failure",
    { code: 2, bound: "Press <Control><Alt>k" },
    true,
    "Ctrl+Alt+K",
    "BindShortcuts",
  ],
  ["GNOME, where the person cancels", { code: 2 }, "declined", undefined, "BindShortcuts"],
  ["a desktop that tells a no from a failure", { code: 1 }, "declined", undefined, "BindShortcuts"],
  ["KDE 5, with the session", { created: "Ctrl+Shift+Space" }, true, "Ctrl+Shift+Space", ""],
  ["KDE 5, where another program has the chord", { created: "" }, false, undefined, ""],
  ["KDE in Spanish", { created: "Ctrl+Mayús+Espacio" }, true, undefined, ""],
  ["KDE 6, without its settings", { isKde6: true }, true, "Super+F5", "ListShortcuts"],
])("under Wayland the chord comes from %s", async (_name, kind, answer, chosen, expected) => {
  const { created, bound, code = 0, isKde6 = false } = kind;
  const chord = "CommandOrControl+Shift+Space";
  const session = "/org/freedesktop/portal/desktop/session/1";
  const asked: string[] = [];
  const told: unknown[] = [];
  const closed = vi.fn();
  // Undefined leaves the shortcuts out, whereas an empty string names the shortcut without any
  // keys. The two rows for KDE 5 and those for GNOME rest on this difference.
  const held = (words: string | undefined) =>
    words === undefined
      ? []
      : [["shortcuts", ["a(sa{sv})", [[chord, [["trigger_description", ["s", words]]]]]]]];
  const out = { handle: "o" };
  const service = defineInterface({
    name: "org.freedesktop.portal.GlobalShortcuts",
    methods: {
      CreateSession: {
        in: { options: "a{sv}" },
        out,
        handler: ({ options }, { sender = "" }) =>
          respond(sender, options, 0, [["session_handle", ["s", session]], ...held(created)]),
      },
      ListShortcuts: {
        in: { session: "o", options: "a{sv}" },
        out,
        handler({ options }, { sender = "" }) {
          asked.push("ListShortcuts");
          // The answer says "Meta", and the row expects it to be told as "Super+F5".
          return respond(sender, options, 0, held("Meta+F5"));
        },
      },
      BindShortcuts: {
        in: { session: "o", shortcuts: "a(sa{sv})", parent: "s", options: "a{sv}" },
        out,
        handler({ shortcuts: [[id, wanted]], options }, { sender = "" }) {
          asked.push("BindShortcuts");
          // Only the values are kept: the shortcut's id, then its description and the preferred
          // keys.
          told.push(id, ...wanted.map(([, value]: [string, unknown]) => dbus.variantValue(value)));
          return respond(sender, options, code, held(bound));
        },
      },
    },
    signals: {
      Activated: { args: { session: "o", id: "s", time: "t", options: "a{sv}" } },
      ShortcutsChanged: { args: { session: "o", shortcuts: "a(sa{sv})" } },
    },
  });
  const registry = defineInterface({
    name: "org.freedesktop.host.portal.Registry",
    methods: { Register: { in: { id: "s", options: "a{sv}" }, handler: () => undefined } },
  });
  // Qt writes a chord as one number, the held keys added to the key: 0x10000000 for Meta and
  // 0x01000034 for F5.
  const META_F5 = 0x11000034;
  /** By their owners. The first is what Plasma 5 called the application. */
  const taken = new Map([
    ["Orvane", [chord, "Ctrl+Alt+J"]],
    ["app.orvane", [chord, "Ctrl+Alt+Space"]],
  ]);
  const kde = defineInterface({
    name: "org.kde.KGlobalAccel",
    methods: {
      doRegister: { in: { shortcut: "as" }, handler: () => undefined },
      shortcutKeys: {
        in: { shortcut: "as" },
        out: { keys: "a(ai)" },
        // An action that its owner does not list has no keys. A sequence holds up to four chords,
        // and zeros fill the rest.
        handler: ({ shortcut: [owner, id] }) =>
          taken.get(owner)?.includes(id) ? [[[META_F5, 0, 0, 0]]] : [],
      },
      setShortcutKeys: {
        in: { shortcut: "as", keys: "a(ai)", flags: "u" },
        out: { keys: "a(ai)" },
        handler({ shortcut, keys, flags }) {
          // The last entry counts what the old owner "Orvane" still has at this moment, which
          // shows the order of the calls.
          told.push([...shortcut, keys[0][0][0], flags, taken.get("Orvane")?.length]);
          return keys;
        },
      },
      allActionsForComponent: {
        in: { component: "as" },
        out: { all: "aas" },
        handler: ({ component: [owner] }) => (taken.get(owner) ?? []).map((id) => [owner, id]),
      },
      unregister: {
        in: { component: "s", shortcut: "s" },
        out: { done: "b" },
        handler({ component, shortcut }) {
          const left = taken.get(component)?.filter((id) => id !== shortcut);
          taken.set(component, left ?? []);
          return true;
        },
      },
    },
  });
  const portalSession = defineInterface({
    name: "org.freedesktop.portal.Session",
    methods: { Close: { handler: closed } },
  });
  const path = "/org/freedesktop/portal/desktop";
  const offered = [
    await desktop.export(path, service),
    await desktop.export(session, portalSession),
  ];
  const names = [await desktop.ownName("org.freedesktop.portal.Desktop")];
  // Without these names on the bus, the other rows have to get by with the portal alone.
  if (isKde6) {
    offered.push(await desktop.export(path, registry), await desktop.export("/kglobalaccel", kde));
    names.push(await desktop.ownName("org.kde.kglobalaccel"));
  }

  const portal = new Portal(bus, () => "app.orvane");
  const keys = new PortalKeys(bus, portal, () => "Orvane");
  const pressed = vi.fn();
  const onKeys = vi.fn();
  expect(await keys.register(chord, pressed, "Show Quick Ask", onKeys)).toBe(answer);
  expect(asked.join()).toBe(expected);
  expect(onKeys.mock.lastCall?.[0]).toBe(chosen);
  // "CommandOrControl+Shift+Space" is asked for in the portal's spelling, and the application's
  // name goes before the description.
  if (asked.includes("BindShortcuts"))
    expect(told).toEqual([chord, "Orvane: Show Quick Ask", "CTRL+SHIFT+space"]);
  if (isKde6) {
    const shortcut = ["app.orvane", chord, "Orvane", "Show Quick Ask"];
    const CTRL_SHIFT_SPACE = 0x6000020;
    // The keys already in use are set first with the flags 6, then the chord asked for with 0.
    // Both end in a count of 0, so the old owner's two entries were gone before either call.
    expect(told).toEqual([
      [...shortcut, META_F5, 6, 0],
      [...shortcut, CTRL_SHIFT_SPACE, 0, 0],
    ]);
    // The old owner keeps nothing, and the new one loses "Ctrl+Alt+Space", leaving only the chord
    // registered here.
    expect([...taken.values()]).toEqual([[], [chord]]);
  }
  if (answer === true) {
    // Another shortcut's signal goes first. Had it counted, there would be two presses by the time
    // the right one is heard.
    service.emit.Activated?.(session, "another", 0, []);
    service.emit.Activated?.(session, chord, 0, []);
    await vi.waitFor(() => expect(pressed).toHaveBeenCalledOnce());
    // Keys changed later in the desktop's settings must reach the same onKeys.
    const changed = [[chord, [["trigger_description", ["s", "Ctrl+Alt+J"]]]]];
    service.emit.ShortcutsChanged?.(session, changed);
    await vi.waitFor(() => expect(onKeys).toHaveBeenLastCalledWith("Ctrl+Alt+J"));
    keys.unregister(chord);
  }
  // A chord that was held closes its session by unregister(); after "declined" or false,
  // register() must have closed it by itself.
  await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
  // The next row owns the same names again and exports at the same paths.
  for (const name of names) await name.release();
  for (const object of offered) await object.remove();
});

test.each(["freedesktop", "gnome", "cinnamon", "mate", "xfce"])(
  "a locked screen and sleep are heard (%s)",
  async (name) => {
    // One bus stands in for both the session's and the system's.
    const session = busSession(bus, bus);
    const heard: string[] = [];
    session.onLock((isLocked) => heard.push(isLocked ? "lock" : "unlock"));
    session.onSleep((isAsleep) => heard.push(isAsleep ? "suspend" : "resume"));
    // Path, interface and member, in the order that tell() takes them.
    const screen = [
      `/org/${name}/ScreenSaver`,
      `org.${name}.ScreenSaver`,
      "ActiveChanged",
    ] as const;
    const tell = (path: string, from: string, member: string, on: boolean) =>
      desktop.sendSignal(path, from, member, "b", [on]);
    // Until the bus knows who listens, signals reach nobody.
    await vi.waitFor(async () => {
      tell(...screen, true);
      tell("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep", true);
      await new Promise((resolve) => setTimeout(resolve, 20));
      expect(heard).toEqual(expect.arrayContaining(["lock", "suspend"]));
    });
    // The loop may have sent its signals several times. Both listeners are known by now, so one
    // signal each is enough and the next check can be exact.
    heard.length = 0;
    tell(...screen, false);
    tell("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep", false);
    await vi.waitFor(() => expect(heard).toEqual(["unlock", "resume"]));
  },
);

test("a screen reader is known by what its desktop says, and nobody waits where there is none", async () => {
  // This has to be asked before the service is exported, as nothing takes it back until the bus
  // itself ends.
  expect(await hasScreenReader(bus)).toBe(false);
  const service = defineInterface({
    name: "org.a11y.Status",
    properties: { IsEnabled: { type: "b", get: () => true } },
  });
  // The name is owned only once the object is there, so whoever finds the name can also read
  // IsEnabled.
  await desktop.export("/org/a11y/bus", service);
  await desktop.ownName("org.a11y.Bus");
  expect(await hasScreenReader(bus)).toBe(true);
});
