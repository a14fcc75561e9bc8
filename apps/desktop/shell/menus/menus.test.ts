/*
 * Checks the menus at two levels. The application menu is exercised through a whole test shell:
 * events go in by emit, and the test reads host.applicationMenu or the messages sent to a page.
 * The template builders for right clicks and for page menus are mostly called directly with plain
 * data, and their results compared as lists of labels. A page must subscribe to navigation before
 * an entry is clicked, or there is nothing to read in page.sent.
 */
import { APP_ORIGIN } from "@orvane/protocol/origins";
import { expect, test, vi } from "vitest";
import type { ContextMenuRequest, MenuItem } from "../../platform/host.ts";
import { createTestShell } from "../test-shell.ts";
import { contextMenu } from "./context-menu.ts";
import { popupTemplate } from "./popup-menu.ts";

/**
 * Depth first, each item before its submenu, so that find reaches entries at any level.
 */
const flat = (items: readonly MenuItem[]): MenuItem[] =>
  items.flatMap((item) => [item, ...flat(item.submenu ?? [])]);
/**
 * Writes a separator as "-", so one array shows both the entries and where the groups divide.
 */
const labels = (items: readonly MenuItem[]) =>
  items.map(({ type, label }) => (type === "separator" ? "-" : label));

test("the Go menu holds the first nine workspaces, each a step of its own", async () => {
  const { openMain, emit, host } = createTestShell();
  const { page } = openMain();
  await page.call("core:subscribe", [["navigation"]]);
  const go = () => host.applicationMenu.find(({ label }) => label === "Go")?.submenu ?? [];
  expect(labels(go()).at(-1)).toBe("Next Unread Conversation");

  // Twelve are more than the menu takes: it ends with Space 7 and Space 8, the ninth counted from
  // zero.
  const workspaces = Array.from({ length: 12 }, (_, at) => ({ id: `w${at}`, name: `Space ${at}` }));
  const update = () => emit("shell", "shell_updated", { workspaces });
  update();
  // Held to compare by identity: a second update with the same workspaces must leave the very same
  // menu object in place.
  const menu = host.applicationMenu;
  update();
  expect(host.applicationMenu).toBe(menu);
  expect(labels(go()).slice(-2)).toEqual(["Space 7", "Space 8"]);
  // The shortcuts count from 1 and the ids from 0, so the third step leads to w2.
  const third = flat(menu).find(({ accelerator }) => accelerator === "CommandOrControl+3");
  third?.click?.({ window: null, byAccelerator: true });
  expect(page.sent.at(-1)?.data).toMatchObject([
    { rev: 100_001, kind: "navigate_to", payload: { workspaceId: "w2" } },
  ]);

  emit("auth", "auth_state_changed", { state: "signed_out" });
  await vi.waitFor(() => expect(labels(go()).at(-1)).toBe("Next Unread Conversation"));
});

test("places can be chosen only by whoever is signed in", async () => {
  const { emit, host } = createTestShell();
  // An entry without an enabled field counts as offered, as does a label that isn't found.
  const offered = (wanted: string) =>
    flat(host.applicationMenu).find(({ label }) => label === wanted)?.enabled ?? true;
  await vi.waitFor(() => expect(offered("Settings…")).toBe(false));
  expect([offered("Back"), offered("Check for Updates…"), offered("Copy")]).toEqual([
    ...[false, false, true],
  ]);
  emit("auth", "auth_state_changed", { state: "signed_in" });
  expect(offered("Settings…")).toBe(true);
});

test("Back acts on the window that it was chosen in", async () => {
  const { openMain, windowManager, host } = createTestShell();
  openMain();
  const request = { targetKey: "group:g", workspaceId: "w", route: "/" };
  const window = windowManager.openOrFocusDetached(request);
  // The main window is opened[0], so the detached one is opened[1]. The message must arrive at its
  // page, because click was given that window.
  const { page } = host.opened[1]!;
  await page.call("core:subscribe", [["navigation"]]);
  const back = flat(host.applicationMenu).find(({ label }) => label === "Back");
  back?.click?.({ window, byAccelerator: false });
  expect(page.sent.at(-1)?.data).toMatchObject([{ payload: { panel: "back" } }]);
});

test("menus speak the language that was chosen last", () => {
  const { emit, host } = createTestShell();
  const change = (locale: string) => emit("settings", "language_changed", { locale });
  change("ja");
  expect(labels(host.applicationMenu)).toContain("ファイル");
  change("en");
  expect(labels(host.applicationMenu)).toContain("File");
});

test("a page's menu keeps only entries that can be chosen, and separators between them", () => {
  const separator = { type: "separator" };
  const entry = (id: string, more = {}) => ({ id, label: id, ...more });
  // Traced through popupTemplate: the leading separator is dropped, A and one separator stay, the
  // second separator, the blank label and the number 5 are skipped, B is added, and the last
  // separator is popped.
  const items = [separator, entry("A"), separator, separator, { id: "x", label: " " }, 5];
  expect(labels(popupTemplate([...items, entry("B"), separator], () => {}))).toEqual([
    "A",
    "-",
    "B",
  ]);
  // Forty entries are cut to the limit of 32.
  const many = Array.from({ length: 40 }, (_, at) => entry(`${at}`));
  expect(popupTemplate(many, () => {})).toHaveLength(32);
  expect(popupTemplate([separator, separator], () => {})).toEqual([]);
});

test("a chosen entry answers its id, a dismissed menu null", async () => {
  const choose = async (click: boolean) => {
    const { openMain, host } = createTestShell();
    // Closes before it clicks, the harder order. showPopupMenu puts its null off by a timer, so
    // the choice settles the promise first and the later null has no effect.
    host.menus.popup = (template, { onClose }) => {
      onClose?.();
      if (click) template[0]?.click?.({ window: null, byAccelerator: false });
    };
    return openMain().page.call("ui:popupMenu", [{ items: [{ id: "one", label: "One" }] }]);
  };
  expect([await choose(true), await choose(false)]).toEqual(["one", null]);
});

/**
 * A click on plain ground, which yields no menu. Each row below changes only the fields it is
 * about.
 */
const clicked: ContextMenuRequest = {
  x: 0,
  y: 0,
  misspelled: "",
  suggestions: [],
  selection: "",
  linkUrl: "",
  hasImage: false,
  editable: false,
  can: { cut: false, copy: true, paste: true, selectAll: true },
};
/**
 * Without lookUp, as on systems other than a Mac, so selected text offers Copy alone.
 */
const actions = { copyText: () => {}, addToDictionary: () => {} };
test.each([
  [
    "a wrong word with many corrections",
    { misspelled: "x", suggestions: [..."abcdefg"] },
    [..."abcde", "Add to Dictionary"],
  ],
  ["a wrong word without any", { misspelled: "x" }, ["No Guesses Found", "Add to Dictionary"]],
  ["plain ground", {}, []],
  ["selected text", { selection: "word" }, ["Copy"]],
  ["a link to a file", { linkUrl: "file:///etc" }, []],
  ["a mention", { linkUrl: `${APP_ORIGIN}/app/members/m1` }, []],
  ["a linked picture", { linkUrl: "https://a.b", hasImage: true }, ["Copy Link", "Copy Image"]],
  ["a text field", { editable: true }, ["Cut", "Copy", "Paste", "-", "Select All"]],
])("a right click on %s", (_name, change, items) => {
  const page = { edit: () => {}, copyImage: () => {}, replaceWord: () => {} };
  expect(labels(contextMenu({ ...clicked, ...change }, page, actions))).toEqual(items);
});

test("a Mac looks up what is selected, named by its beginning", () => {
  const lookUp = vi.fn();
  // Once its whitespace is collapsed this is 33 characters long. The label keeps the first 24, up
  // to and including the space after "long", but lookUp must receive all of it.
  const selection = "an  extraordinarily\nlong selection";
  const page = { edit: () => {}, copyImage: () => {}, replaceWord: () => {} };
  const menu = contextMenu({ ...clicked, selection }, page, { ...actions, lookUp });
  expect(labels(menu)).toEqual(["Look Up “an extraordinarily long …”", "-", "Copy"]);
  menu[0]?.click?.({ window: null, byAccelerator: false });
  expect(lookUp).toHaveBeenCalledWith("an extraordinarily long selection");
});
