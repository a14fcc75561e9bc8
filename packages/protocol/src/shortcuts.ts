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

export const shortcutTable = {
  commandPalette: {
    mac: "Mod+K",
    other: "Mod+K",
    menu: "go",
    scope: "app",
    label: "desktop.shortcuts.command_palette",
    group: "common",
  },
  new: {
    mac: "Mod+N",
    other: "Mod+N",
    menu: "file",
    scope: "app",
    label: "desktop.shortcuts.new",
    group: "common",
  },
  searchMessages: {
    mac: "Mod+Shift+F",
    other: "Mod+Shift+F",
    menu: "edit",
    scope: "app",
    label: "desktop.shortcuts.search_messages",
    group: "common",
  },
  findInConversation: {
    mac: "Mod+F",
    other: "Mod+F",
    menu: "edit",
    scope: "app",
    label: "desktop.shortcuts.find_in_conversation",
    group: "common",
  },
  findNext: {
    mac: "Mod+G",
    other: "F3",
    menu: "edit",
    scope: "app",
    label: "desktop.menu.find_next",
  },
  findPrevious: {
    mac: "Mod+Shift+G",
    other: "Shift+F3",
    menu: "edit",
    scope: "app",
    label: "desktop.menu.find_previous",
  },
  settings: {
    mac: "Mod+,",
    other: "Mod+,",
    menu: "app",
    scope: "app",
    label: "common.nav.settings",
    group: "common",
  },
  shortcuts: {
    mac: "Mod+/",
    other: "Mod+/",
    menu: "help",
    scope: "app",
    label: "desktop.shortcuts.title",
    group: "common",
  },
  previousConversation: {
    mac: "Alt+Up",
    other: "Alt+Up",
    menu: "go",
    scope: "app",
    label: "desktop.shortcuts.previous_next_conversation",
    group: "switch",
  },
  nextConversation: {
    mac: "Alt+Down",
    other: "Alt+Down",
    menu: "go",
    scope: "app",
    label: "desktop.shortcuts.previous_next_conversation",
    group: "switch",
  },
  previousUnread: {
    mac: "Alt+Shift+Up",
    other: "Alt+Shift+Up",
    menu: "go",
    scope: "app",
    label: "desktop.menu.previous_unread",
  },
  nextUnread: {
    mac: "Alt+Shift+Down",
    other: "Alt+Shift+Down",
    menu: "go",
    scope: "app",
    label: "desktop.menu.next_unread",
  },
  back: {
    mac: "Mod+[",
    other: "Alt+Left",
    menu: "go",
    scope: "app",
    label: "desktop.shortcuts.back_forward",
    group: "switch",
  },
  forward: {
    mac: "Mod+]",
    other: "Alt+Right",
    menu: "go",
    scope: "app",
    label: "desktop.shortcuts.back_forward",
    group: "switch",
  },
  goToSpace: {
    mac: "Mod+1…9",
    other: "Mod+1…9",
    menu: "go",
    scope: "app",
    label: "desktop.shortcuts.switch_space",
    group: "switch",
  },
  toggleSidebar: {
    mac: "Mod+B",
    other: "Mod+B",
    menu: "view",
    scope: "app",
    label: "desktop.menu.toggle_sidebar",
    group: "switch",
  },
  closeWindow: {
    mac: "Mod+W",
    other: "Mod+W",
    menu: "file",
    scope: "app",
    label: "desktop.menu.close_window",
    group: "switch",
  },
  quickAsk: {
    mac: "Mod+Shift+Space",
    other: "Mod+Shift+Space",
    menu: "window",
    scope: "global",
    label: "desktop.shortcuts.quick_ask",
    group: "global",
  },
  send: {
    mac: "Enter",
    other: "Enter",
    menu: null,
    scope: "input",
    label: "desktop.shortcuts.send",
    group: "composer",
  },
  newLine: {
    mac: "Shift+Enter",
    other: "Shift+Enter",
    menu: null,
    scope: "input",
    label: "desktop.shortcuts.new_line",
    group: "composer",
  },
  mention: {
    mac: "Up Down Enter",
    other: "Up Down Enter",
    menu: null,
    scope: "input",
    label: "desktop.shortcuts.mention",
    group: "composer",
  },
  enterList: {
    mac: "Shift+Tab",
    other: "Shift+Tab",
    menu: null,
    scope: "input",
    label: "desktop.shortcuts.enter_list",
    group: "composer",
  },
  mentionSkip: {
    mac: "Left Right",
    other: "Left Right",
    menu: null,
    scope: "input",
    label: "desktop.shortcuts.mention_skip",
  },
  designGallery: { mac: "Mod+Alt+G", other: "Mod+Alt+G", menu: "view", scope: "app", label: null },
  messageMove: {
    mac: "Up Down",
    other: "Up Down",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_move",
    group: "message",
  },
  messageEnter: {
    mac: "Enter",
    other: "Enter",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_enter",
    group: "message",
  },
  messageReply: {
    mac: "R",
    other: "R",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_reply",
    group: "message",
  },
  messageQuote: {
    mac: "Q",
    other: "Q",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_quote",
    group: "message",
  },
  messageThread: {
    mac: "T",
    other: "T",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_thread",
    group: "message",
  },
  messageReact: {
    mac: "Plus",
    other: "Plus",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_react",
    group: "message",
  },
  messageCopy: {
    mac: "Mod+C",
    other: "Mod+C",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_copy",
    group: "message",
  },
  messageBack: {
    mac: "Escape Tab",
    other: "Escape Tab",
    menu: null,
    scope: "message",
    label: "desktop.shortcuts.message_back",
    group: "message",
  },
} as const satisfies Readonly<Record<string, ShortcutDefinition>>;

export type ShortcutId = keyof typeof shortcutTable;

export const shortcutIds = Object.keys(shortcutTable) as ShortcutId[];

/** The digit says which of the nine chords of "1…9" is meant. */
export function shortcutKeysFor(id: ShortcutId, platform: PlatformName, digit?: number): string {
  const { mac, other } = shortcutTable[id];
  const keys = platform === "macos" ? mac : other;
  return digit === undefined ? keys : keys.replace("1…9", String(digit));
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
      const keys = shortcutKeysFor(id, platform);
      return keys.includes("1…9")
        ? Array.from({ length: 9 }, (_, at) => shortcutKeysFor(id, platform, at + 1))
        : [keys];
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
