// Menus on Chromium, which has none to lend: a layer in each window draws them. The
// items are numbered for the pages; what they do stays here.

import { chordLabel, type KeyChord, parseAccelerator } from "../accelerators.ts";
import type { App, EditAction, MenuItem, MenuRole, Menus } from "../host.ts";
import type { DrawnMenuItem, MenuKey } from "../page/relay-messages.ts";
import type { ChromiumWindow } from "./window.ts";

/** The system's own keys for standard items; the page or the browser acts on them. */
const roleKeys: Partial<Readonly<Record<MenuRole, string>>> = {
  undo: "CommandOrControl+Z",
  redo: "CommandOrControl+Shift+Z",
  cut: "CommandOrControl+X",
  copy: "CommandOrControl+C",
  paste: "CommandOrControl+V",
  pasteAndMatchStyle: "CommandOrControl+Shift+V",
  selectAll: "CommandOrControl+A",
  reload: "CommandOrControl+R",
  forceReload: "CommandOrControl+Shift+R",
  resetZoom: "CommandOrControl+0",
  zoomIn: "CommandOrControl+Plus",
  zoomOut: "CommandOrControl+-",
  fullScreen: "F11",
  quit: "CommandOrControl+Q",
};
/** Neither the page nor the browser acts on these as we want it. */
const ownRoleKeys = new Set<MenuRole>(["quit", "reload", "forceReload"]);

/** A system does this with whole programs, and ours is the browser to it. */
const missingRoles = new Set<MenuRole>(["services", "hideOthers", "unhide", "front"]);

/** Keys with which the browser would open windows, bars, files and pages of its own. */
const browserKeys = [
  ...[..."NTPSOUJHDLEKG"].map((key) => `CommandOrControl+${key}`),
  ...[..."NTWBOAGP", "Delete"].map((key) => `CommandOrControl+Shift+${key}`),
  "Shift+Escape",
  "F1",
  "F7",
];
const findKeys = ["CommandOrControl+F", "F3", "Shift+F3"];
/** These move the caret and type letters on macOS. */
const altKeys = ["Left", "Right", "Home", "D", "E", "F"].map((key) => `Alt+${key}`);
const developerKeys = ["F12", ...[..."IJC"].map((key) => `CommandOrControl+Shift+${key}`)];

/** The menu changes a few times in a row when somebody signs in, or has another language. */
const MENUS_KEPT = 8;

export class DrawnMenus implements Menus {
  #lastNumber = 0;
  #lastPopup = 0;
  #bar: readonly DrawnMenuItem[] = [];
  #keys: readonly MenuKey[] = [];
  /** Keys of items that can't be chosen now: the browser must not act on them either. */
  #idle: readonly KeyChord[] = [];
  /** The latest is first. What somebody chose just before the menu changed is done all the same. */
  #barActions: readonly ReadonlyMap<number, MenuItem>[] = [];
  readonly #popups = new Map<
    number,
    { readonly actions: ReadonlyMap<number, MenuItem>; readonly onClose?: () => void }
  >();
  readonly #blocked: readonly KeyChord[];
  readonly #find: readonly KeyChord[];

  readonly #app: Pick<App, "os" | "packaged" | "quit">;
  readonly #windows: () => readonly ChromiumWindow[];

  constructor(
    app: Pick<App, "os" | "packaged" | "quit">,
    windows: () => readonly ChromiumWindow[],
  ) {
    this.#app = app;
    this.#windows = windows;
    this.#blocked = [
      ...browserKeys,
      ...(app.os === "macos" ? [] : altKeys),
      ...(app.packaged ? developerKeys : []),
    ].map((keys) => parseAccelerator(keys, app.os));
    this.#find = findKeys.map((keys) => parseAccelerator(keys, app.os));
  }

  setApplicationMenu(template: readonly MenuItem[]): void {
    const actions = new Map<number, MenuItem>();
    this.#bar = this.#draw(template, actions);
    this.#barActions = [actions, ...this.#barActions].slice(0, MENUS_KEPT);
    const keys = [...actions].flatMap(([item, { role, showOnly, enabled, ...more }]) => {
      const accelerator = more.accelerator ?? (role && ownRoleKeys.has(role) && roleKeys[role]);
      return accelerator && !showOnly
        ? [{ item, chord: parseAccelerator(accelerator, this.#app.os), isIdle: enabled === false }]
        : [];
    });
    this.#keys = keys.flatMap(({ isIdle, ...key }) => (isIdle ? [] : [key]));
    this.#idle = keys.flatMap(({ isIdle, chord }) => (isIdle ? [chord] : []));
    for (const window of this.#windows()) this.equip(window);
  }

  /** A new window gets the menu that holds now. */
  equip(window: ChromiumWindow): void {
    if (window.hasFrame) window.page.relays.stand({ kind: "menuBar", items: this.#bar });
    const blocked = [...this.#blocked, ...this.#idle];
    window.page.relays.stand({ kind: "watchKeys", keys: this.#keys, blocked, find: this.#find });
  }

  popup(
    template: readonly MenuItem[],
    { window, x, y, onClose }: Parameters<Menus["popup"]>[1],
  ): void {
    const owner = this.#windows().find((open) => open === window);
    this.#lastPopup += 1;
    const popup = this.#lastPopup;
    const actions = new Map<number, MenuItem>();
    const items = this.#draw(template, actions);
    const shown = owner?.page.relays.order({ kind: "popup", popup, items, x, y });
    if (shown) this.#popups.set(popup, { actions, ...(onClose && { onClose }) });
    else onClose?.();
  }

  popupClosed(popup: number): void {
    const closed = this.#popups.get(popup);
    this.#popups.delete(popup);
    closed?.onClose?.();
  }

  chosen(window: ChromiumWindow, number: number, byAccelerator: boolean): void {
    const lists = [
      ...this.#barActions,
      ...[...this.#popups.values()].map(({ actions }) => actions),
    ];
    const item = lists.map((actions) => actions.get(number)).find(Boolean);
    if (!item) return;
    item.click?.({ window, byAccelerator });
    if (item.role) this.#perform(item.role, window);
  }

  #draw(template: readonly MenuItem[], actions: Map<number, MenuItem>): readonly DrawnMenuItem[] {
    const { os } = this.#app;
    const isMissing = (role: MenuRole) =>
      missingRoles.has(role) || (role === "hide" && os !== "macos");
    const drawn = template
      .filter(({ role }) => !role || !isMissing(role))
      .map((item): DrawnMenuItem => {
        this.#lastNumber += 1;
        actions.set(this.#lastNumber, item);
        const keys = item.accelerator ?? (item.role && roleKeys[item.role]);
        return {
          item: this.#lastNumber,
          label: item.label ?? "",
          keys: keys ? chordLabel(parseAccelerator(keys, os), os) : "",
          enabled: item.enabled ?? true,
          kind: item.type ?? "action",
          checked: item.checked ?? false,
          ...(item.submenu && { submenu: this.#draw(item.submenu, actions) }),
        };
      });
    // Separators only stand between items.
    return drawn.filter(
      ({ kind }, index) =>
        kind !== "separator" || (index > 0 && (drawn[index + 1]?.kind ?? kind) !== "separator"),
    );
  }

  #perform(role: MenuRole, window: ChromiumWindow): void {
    const { page } = window;
    const edit = () => page.edit(role as EditAction);
    const deeds: { readonly [Role in MenuRole]?: () => void } = {
      undo: edit,
      redo: edit,
      cut: edit,
      copy: edit,
      paste: edit,
      selectAll: edit,
      pasteAndMatchStyle: edit,
      reload: () => page.reload(),
      forceReload: () => page.reload(true),
      resetZoom: () => page.zoom("reset"),
      zoomIn: () => page.zoom("in"),
      zoomOut: () => page.zoom("out"),
      fullScreen: () => window.setFullScreen(!window.isFullScreen()),
      minimize: () => window.minimize(),
      hide: () => window.minimize(),
      zoom: () => void window.zoom(),
      quit: () => this.#app.quit(),
    };
    deeds[role]?.();
  }
}
