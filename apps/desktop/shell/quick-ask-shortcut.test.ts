/*
 * Drives the Quick Ask chord through a test shell and looks at what each change leaves behind: the
 * registry's state, the keys held at the host, the application menu and the saved file. Chords in
 * takenKeys are the ones the host won't give. A later start is played by handing the data folder,
 * and where needed the host, to a second shell.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestShell } from "./test-shell.ts";

const DEFAULT = "CommandOrControl+Shift+Space";

test("a chord that another application holds is refused, and the old one still works", async () => {
  const { openMain, globalKeys, host, dataDir } = createTestShell();
  await globalKeys.registerDefaults();
  const { page } = openMain();
  const change = (params: object) =>
    page.call("core:command", ["system.setQuickAskShortcut", params]);
  host.takenKeys.add("Ctrl+Alt+Space");
  expect(await change({ keys: "Ctrl+Alt+Space" })).toMatchObject({
    error: { code: "SHORTCUT_TAKEN" },
  });
  // The first two are strings that the check on global chords refuses, the last is no string at
  // all. All three are turned away before anything is unregistered.
  for (const keys of ["Mod+K", "Space", 7])
    expect(await change({ keys })).toMatchObject({ error: { code: "INVALID_SHORTCUT" } });
  // A refused chord costs the old one its place for a moment, since the registry lets go of it
  // before asking. It is here only because update registers it again.
  expect([...host.registeredKeys.keys()]).toEqual([DEFAULT]);

  host.registeredKeys.get(DEFAULT)?.();
  expect(host.opened[1]?.options.alwaysOnTop).toBe(true);

  // The host gets "CommandOrControl" for "Mod", but the file checked below keeps the chord as it
  // was chosen.
  expect(await change({ keys: "Mod+Shift+K" })).toMatchObject({ data: { conflict: false } });
  expect([...host.registeredKeys.keys()]).toEqual(["CommandOrControl+Shift+K"]);
  await change({ enabled: false });
  expect(host.registeredKeys.size).toBe(0);
  expect(JSON.stringify(host.applicationMenu)).not.toContain("Shift+K");
  const saved = JSON.parse(readFileSync(join(dataDir, "shortcuts.json"), "utf8"));
  expect(saved).toEqual({ quickAsk: { keys: "Mod+Shift+K", enabled: false } });
});

test("menus show the chord only where the desktop gives it", async () => {
  for (const isOurs of [true, false]) {
    const { globalKeys, host } = createTestShell();
    if (!isOurs) host.takenKeys.add(DEFAULT);
    await globalKeys.registerDefaults();
    expect(JSON.stringify(host.applicationMenu).includes(DEFAULT)).toBe(isOurs);
  }
});

test("a choice that can't be written is refused, and the old chord still works", async () => {
  const { openMain, globalKeys, host, dataDir } = createTestShell();
  await globalKeys.registerDefaults();
  const { page } = openMain();
  // A folder by this name makes the write fail. By then the new chord is registered, or the old
  // one released, so update has to restore the old one before it throws.
  mkdirSync(join(dataDir, "shortcuts.json.new"));
  const before = globalKeys.state;
  for (const params of [{ keys: "Mod+Shift+K" }, { enabled: false }]) {
    const answer = await page.call("core:command", ["system.setQuickAskShortcut", params]);
    expect(answer).toMatchObject({ error: { code: "internal" } });
    expect(globalKeys.state).toEqual(before);
    expect([...host.registeredKeys.keys()]).toEqual([DEFAULT]);
  }
});

test("a saved chord that is no longer allowed gives way to the usual one", async () => {
  const { dataDir } = createTestShell();
  const saved = { quickAsk: { keys: "Mod+K", enabled: true } };
  writeFileSync(join(dataDir, "shortcuts.json"), JSON.stringify(saved));
  const { globalKeys, host } = createTestShell({ dataDir });
  // With the usual chord taken as well, the state shows both steps: the constructor drops "Mod+K"
  // for the default, and registering that fails, which is a conflict.
  host.takenKeys.add(DEFAULT);
  await globalKeys.registerDefaults();
  expect(globalKeys.state).toEqual({ keys: "Mod+Shift+Space", enabled: true, conflict: true });
});

test("whoever says no to the desktop's question is asked again only when they turn the keys on", async () => {
  const { dataDir, host, globalKeys } = createTestShell();
  const declines = vi.spyOn(host.globalKeys, "register").mockResolvedValue("declined");
  await globalKeys.registerDefaults();
  expect(globalKeys.state).toMatchObject({ enabled: false, conflict: false });

  // The refusal was saved as enabled: false, so this second start reads it and doesn't ask.
  const later = createTestShell({ dataDir, host });
  await later.globalKeys.registerDefaults();
  expect(declines).toHaveBeenCalledOnce();
  // True means that the answer was stored, not that the chord works.
  expect(await later.globalKeys.update({ enabled: true })).toBe(true);
  expect(later.globalKeys.state.enabled).toBe(false);

  // The question lets people choose other keys, too.
  declines.mockImplementation(async (_accelerator, _pressed, _purpose, onKeys) => {
    // The keys arrive before register has answered. They last because the registry clears its
    // chosen keys before the call, not after it.
    onKeys("Ctrl+Alt+J");
    return true;
  });
  await later.globalKeys.update({ enabled: true });
  expect(later.globalKeys.state).toEqual({ keys: "Ctrl+Alt+J", enabled: true, conflict: false });
  expect(JSON.stringify(host.applicationMenu)).toContain("Ctrl+Alt+J");
});

test("the desktop is asked for the keys once somebody has signed in, and is back from the browser", async () => {
  const signedIn = { accounts: [], active_account_key: "ada", shell: null };
  const known = createTestShell({ answers: { "auth.getBootstrap": signedIn } });
  await vi.waitFor(() => expect(known.host.registeredKeys.size).toBe(1));

  const answers: Record<string, unknown> = {};
  const { host, emit, openMain } = createTestShell({ answers });
  const window = openMain();
  window.focus();
  window.blur();
  await new Promise(setImmediate);
  answers["auth.getBootstrap"] = signedIn;
  emit("auth", "auth_state_changed", { state: "signed_in" });
  // Gives a registration that comes too early, before the window has focus again, a turn of the
  // event loop in which to show.
  await new Promise(setImmediate);
  expect(host.registeredKeys.size).toBe(0);
  window.focus();
  await vi.waitFor(() => expect(host.registeredKeys.size).toBe(1));
});
