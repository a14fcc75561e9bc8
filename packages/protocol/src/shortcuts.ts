// Every keyboard shortcut, in the order in which menus and the overview show them.
// A chord joins modifiers and a key with "+"; "Mod" is Command on macOS and Control
// elsewhere. Keys separated by blanks work each by themselves.

import type { PlatformName } from "./bridge.ts";

export interface ShortcutDefinition {
  readonly mac: string;
  readonly other: string;
  readonly menu: "app" | "file" | "edit" | "view" | "go" | "window" | "help" | null;
  readonly scope: "app" | "global" | "input" | "message";
  /** The text that describes it. Neighbours with the same one share a row. */
  readonly label: string | null;
  readonly group?: "common" | "switch" | "global" | "composer" | "message";
}

type Menu = NonNullable<ShortcutDefinition["menu"]>;

/** The place is the menu that shows the keys, or else where they act. */
function keys(
  place: Menu | "input" | "message",
  chord: string | Pick<ShortcutDefinition, "mac" | "other">,
  label: string | null,
  group?: ShortcutDefinition["group"],
): ShortcutDefinition {
  const isInMenu = place !== "input" && place !== "message";
  return {
    ...(typeof chord === "string" ? { mac: chord, other: chord } : chord),
    menu: isInMenu ? place : null,
    scope: !isInMenu ? place : group === "global" ? group : "app",
    label,
    ...(group && { group }),
  };
}

export const shortcutTable = {
  commandPalette: keys("go", "Mod+K", "desktop.shortcuts.command_palette", "common"),
  new: keys("file", "Mod+N", "desktop.shortcuts.new", "common"),
  searchMessages: keys("edit", "Mod+Shift+F", "desktop.shortcuts.search_messages", "common"),
  findInConversation: keys("edit", "Mod+F", "desktop.shortcuts.find_in_conversation", "common"),
  findNext: keys("edit", { mac: "Mod+G", other: "F3" }, "desktop.menu.find_next"),
  findPrevious: keys(
    "edit",
    { mac: "Mod+Shift+G", other: "Shift+F3" },
    "desktop.menu.find_previous",
  ),
  settings: keys("app", "Mod+,", "common.nav.settings", "common"),
  shortcuts: keys("help", "Mod+/", "desktop.shortcuts.title", "common"),
  previousConversation: keys(
    "go",
    "Alt+Up",
    "desktop.shortcuts.previous_next_conversation",
    "switch",
  ),
  nextConversation: keys(
    "go",
    "Alt+Down",
    "desktop.shortcuts.previous_next_conversation",
    "switch",
  ),
  previousUnread: keys("go", "Alt+Shift+Up", "desktop.menu.previous_unread"),
  nextUnread: keys("go", "Alt+Shift+Down", "desktop.menu.next_unread"),
  back: keys("go", { mac: "Mod+[", other: "Alt+Left" }, "desktop.shortcuts.back_forward", "switch"),
  forward: keys(
    "go",
    { mac: "Mod+]", other: "Alt+Right" },
    "desktop.shortcuts.back_forward",
    "switch",
  ),
  goToSpace: keys("go", "Mod+1…9", "desktop.shortcuts.switch_space", "switch"),
  toggleSidebar: keys("view", "Mod+B", "desktop.menu.toggle_sidebar", "switch"),
  closeWindow: keys("file", "Mod+W", "desktop.menu.close_window", "switch"),
  quickAsk: keys("window", "Mod+Shift+Space", "desktop.shortcuts.quick_ask", "global"),
  send: keys("input", "Enter", "desktop.shortcuts.send", "composer"),
  newLine: keys("input", "Shift+Enter", "desktop.shortcuts.new_line", "composer"),
  mention: keys("input", "Up Down Enter", "desktop.shortcuts.mention", "composer"),
  enterList: keys("input", "Shift+Tab", "desktop.shortcuts.enter_list", "composer"),
  mentionSkip: keys("input", "Left Right", "desktop.shortcuts.mention_skip"),
  designGallery: keys("view", "Mod+Alt+G", null),
  messageMove: keys("message", "Up Down", "desktop.shortcuts.message_move", "message"),
  messageEnter: keys("message", "Enter", "desktop.shortcuts.message_enter", "message"),
  messageReply: keys("message", "R", "desktop.shortcuts.message_reply", "message"),
  messageQuote: keys("message", "Q", "desktop.shortcuts.message_quote", "message"),
  messageThread: keys("message", "T", "desktop.shortcuts.message_thread", "message"),
  messageReact: keys("message", "Plus", "desktop.shortcuts.message_react", "message"),
  messageCopy: keys("message", "Mod+C", "desktop.shortcuts.message_copy", "message"),
  messageBack: keys("message", "Escape Tab", "desktop.shortcuts.message_back", "message"),
} satisfies Readonly<Record<string, ShortcutDefinition>>;

export type ShortcutId = keyof typeof shortcutTable;

export const shortcutIds = Object.keys(shortcutTable) as ShortcutId[];

/** The digit says which of the nine chords of "1…9" is meant. */
export function shortcutKeysFor(id: ShortcutId, platform: PlatformName, digit?: number): string {
  const { mac, other } = shortcutTable[id];
  const chord = platform === "macos" ? mac : other;
  return digit === undefined ? chord : chord.replace("1…9", String(digit));
}

const modifiers = new Set(["Ctrl", "Alt", "Shift", "Mod"]);
/** Keys that a chord of every application may end with. */
const globalKey = /^(?:[A-Z]|\d|F(?:[1-9]|1[0-2])|Space|Up|Down|Left|Right|[,./;'[\]\\=`-])$/;

/** Modifiers in no order and the key in any case make the same chord. */
export function sameChord(left: string, right: string): boolean {
  const normal = (chord: string) => {
    const parts = chord.split("+");
    const key = parts.pop()?.toUpperCase();
    return [...parts.sort(), key].join("+");
  };
  return normal(left) === normal(right);
}

/** Chords that people need in every application. */
const alwaysReserved = ["C", "V", "X", "Z", "A", "Q", "W"].map((key) => `Mod+${key}`);

export type ShortcutProblem = "reserved" | "types_character";

/** What speaks against a chord that shall work in every application. */
export function classifyGlobalShortcut(
  chord: string,
  platform: PlatformName,
): ShortcutProblem | null {
  const ofApplication = shortcutIds
    .filter((id) => shortcutTable[id].scope === "app")
    .flatMap((id) => {
      const known = shortcutKeysFor(id, platform);
      return known.includes("1…9")
        ? Array.from({ length: 9 }, (_, at) => shortcutKeysFor(id, platform, at + 1))
        : [known];
    });
  if ([...ofApplication, ...alwaysReserved].some((known) => sameChord(known, chord)))
    return "reserved";
  const parts = chord.split("+");
  const key = parts.pop() ?? "";
  const onlyAlt =
    parts.includes("Alt") && parts.every((part) => part === "Alt" || part === "Shift");
  return onlyAlt && /^[A-Z\d]$/i.test(key) ? "types_character" : null;
}

export function isValidGlobalShortcut(chord: string, platform: PlatformName): boolean {
  const parts = chord.split("+");
  const key = parts.pop() ?? "";
  const isChord =
    globalKey.test(key) &&
    parts.every((part) => modifiers.has(part)) &&
    new Set(parts).size === parts.length &&
    parts.some((part) => part !== "Shift");
  return isChord && classifyGlobalShortcut(chord, platform) === null;
}

/** The chord as the window host takes it. */
export function toAccelerator(chord: string): string {
  return chord.replaceAll("Mod", "CommandOrControl");
}
