// The menu bar and popup menus of a window. One chain of open panels, each
// submenu further in; while it is open its keys are the menu's alone.

import { TWICE_MS } from "@orvane/protocol/bridge";
import { element, type Layer, whenRooted } from "./layer.ts";
import { type DrawnMenuItem, PRESSED_BY_HOST } from "./relay-messages.ts";

interface Panel {
  readonly items: readonly DrawnMenuItem[];
  readonly panel: HTMLElement;
  readonly buttons: readonly (HTMLElement | undefined)[];
  active: number;
}

/** What they mean is the bar's while one of its names is marked. */
const barKeys: ReadonlySet<string> = new Set([
  ...["Alt", "Escape", "Enter", " ", "Home", "End"],
  ...["ArrowDown", "ArrowUp", "ArrowLeft", "ArrowRight"],
]);

/** A menu shows such chords, so they act while it is open, too. */
export const endsMenu = ({ key, ctrlKey, metaKey }: KeyboardEvent): boolean =>
  key.length === 1 && (ctrlKey || metaKey);

export class PageMenus {
  readonly #panels: Panel[] = [];
  readonly #bar = element("div", { className: "bar", role: "menubar", hidden: true });
  #barItems: readonly DrawnMenuItem[] = [];
  /** The bar's open or highlighted menu. */
  #barActive = -1;
  #onClosed: (() => void) | undefined;

  readonly #layer: Layer;
  readonly #choose: (item: number) => void;
  readonly #tellOpen: (isOpen: boolean) => void;

  constructor(layer: Layer, choose: (item: number) => void, tellOpen: (isOpen: boolean) => void) {
    this.#layer = layer;
    this.#choose = choose;
    this.#tellOpen = tellOpen;
    layer.add(this.#bar);
    // Window managers move windows by Alt and the pointer. The page sees only that it moves.
    addEventListener("pointermove", () => this.#leave(false), { capture: true });
    addEventListener("pointerdown", (event) => this.#leave(!layer.holds(event)), { capture: true });
    // A press in a frame of the page, or in another window.
    addEventListener("blur", () => this.#leave(true));
    addEventListener("resize", () => this.close());
  }

  showBar(items: readonly DrawnMenuItem[]): void {
    const wasOpen = this.#panels.length > 0 ? this.#barActive : -1;
    if (this.#barActive >= 0) this.close();
    this.#barItems = items;
    this.#bar.hidden = items.length === 0;
    this.#bar.replaceChildren(
      ...items.map((item, index) => {
        const button = element("button", {
          textContent: item.label,
          role: "menuitem",
          ariaHasPopup: "menu",
          tabIndex: -1,
        });
        button.onpointerdown = (event) => {
          event.preventDefault();
          if (this.#barActive === index && this.#panels.length > 0) this.close();
          else this.#openBarMenu(index);
        };
        button.onpointerenter = () => {
          const isOpen = this.#panels.length > 0 && this.#barActive >= 0;
          // A bar that is drawn anew puts a new button under the pointer.
          if (isOpen && this.#barActive !== index) this.#openBarMenu(index);
        };
        return button;
      }),
    );
    const height = items.length > 0 ? "28px" : "0px";
    whenRooted(() => document.documentElement.style.setProperty("--window-menu-height", height));
    if (wasOpen >= 0 && wasOpen < items.length) this.#openBarMenu(wasOpen);
  }

  popup(items: readonly DrawnMenuItem[], x: number, y: number, onClosed: () => void): void {
    this.close();
    this.#onClosed = onClosed;
    this.#open(items, { left: x, right: x, top: y, bottom: y }, "below");
  }

  close(): void {
    if (this.#panels.length > 0) this.#tellOpen(false);
    while (this.#panels.length > 0) this.#closeLast();
    this.#highlightBar(-1);
    const closed = this.#onClosed;
    this.#onClosed = undefined;
    closed?.();
  }

  /** Alt is no longer pressed alone. */
  #leave(closes: boolean): void {
    this.#altAlone = false;
    if (closes) this.close();
  }

  #openBarMenu(index: number): void {
    while (this.#panels.length > 0) this.#closeLast();
    this.#highlightBar(index);
    const items = this.#barItems[index]?.submenu ?? [];
    const button = this.#bar.children[index];
    if (button) this.#open(items, button.getBoundingClientRect(), "below");
  }

  #highlightBar(index: number): void {
    this.#barActive = index;
    [...this.#bar.children].forEach((button, at) => {
      button.classList.toggle("active", at === index);
    });
    const item = this.#barItems[index];
    if (item) this.#layer.say(item.label);
  }

  #open(
    items: readonly DrawnMenuItem[],
    beside: Pick<DOMRect, "left" | "right" | "top" | "bottom">,
    side: "below" | "right",
  ): void {
    const depth = this.#panels.length;
    const hasMarks = items.some(({ kind }) => kind === "checkbox");
    const buttons = items.map((item, index) =>
      item.kind === "separator" ? undefined : this.#drawItem(item, index, depth, hasMarks),
    );
    const panel = element("div", { className: "menu", role: "menu", popover: "manual" });
    panel.append(...buttons.map((button) => button ?? element("hr")));
    this.#layer.add(panel);
    panel.showPopover();
    const { width, height } = panel.getBoundingClientRect();
    const wantedX = side === "right" ? beside.right - 2 : beside.left;
    const fitsX = wantedX + width <= innerWidth - 4;
    const left = fitsX ? wantedX : (side === "right" ? beside.left + 2 : beside.right) - width;
    const top = side === "right" ? beside.top - 4 : beside.bottom;
    panel.style.left = `${Math.max(4, left)}px`;
    panel.style.top = `${Math.max(4, Math.min(top, innerHeight - height - 4))}px`;
    this.#panels.push({ items, panel, buttons, active: -1 });
    if (depth === 0) this.#tellOpen(true);
  }

  #drawItem(item: DrawnMenuItem, index: number, depth: number, hasMarks: boolean): HTMLElement {
    const isCheckbox = item.kind === "checkbox";
    const button = element(
      "button",
      {
        role: isCheckbox ? "menuitemcheckbox" : "menuitem",
        ariaDisabled: String(!item.enabled),
        tabIndex: -1,
      },
      ...(hasMarks
        ? [element("span", { className: "mark", textContent: item.checked ? "✓" : "" })]
        : []),
      element("span", { className: "label", textContent: item.label }),
      element("span", { className: "keys", textContent: item.submenu ? "›" : item.keys }),
    );
    if (isCheckbox) button.ariaChecked = String(item.checked);
    if (item.submenu) button.ariaHasPopup = "menu";
    button.onpointerdown = (event) => event.preventDefault();
    button.onpointerenter = () => {
      this.#highlight(depth, index);
      if (item.submenu) this.#openSubmenu();
    };
    // The right button that opened a menu is let go above its first item.
    button.onpointerup = ({ button: released }) => released === 0 && this.#act(item);
    return button;
  }

  #highlight(depth: number, index: number): void {
    while (this.#panels.length > depth + 1) this.#closeLast();
    const panel = this.#panels[depth];
    if (!panel) return;
    panel.active = index;
    panel.buttons.forEach((button, at) => {
      button?.classList.toggle("active", at === index);
    });
    panel.buttons[index]?.scrollIntoView({ block: "nearest" });
    const item = panel.items[index];
    if (item) this.#layer.say(`${item.label} ${item.keys}`);
  }

  #openSubmenu(): boolean {
    const panel = this.#panels.at(-1);
    const item = panel?.items[panel.active];
    const button = panel?.buttons[panel.active];
    if (!item?.submenu || !item.enabled || !button) return false;
    this.#open(item.submenu, button.getBoundingClientRect(), "right");
    return true;
  }

  #closeLast(): void {
    this.#panels.pop()?.panel.remove();
  }

  #act(item: DrawnMenuItem | undefined): void {
    if (!item?.enabled || item.submenu) return;
    this.#choose(item.item);
    this.close();
    this.#chosenAt = performance.now();
  }

  #altAlone = false;
  /** When an item was chosen, or the key of that came last. */
  #chosenAt = Number.NEGATIVE_INFINITY;

  /** True when the key was the menu's. */
  keyDown(event: KeyboardEvent): boolean {
    this.#altAlone = event.key === "Alt" && !event.repeat && !event.ctrlKey && !event.shiftKey;
    const isOpen = this.#panels.length > 0 && !endsMenu(event);
    if (isOpen || (this.#barActive >= 0 && barKeys.has(event.key))) {
      if (event.key !== "Alt") this.#steer(event.key);
      return true;
    }
    const since = event.timeStamp - this.#chosenAt;
    // A key that is held down comes again only after a while.
    if (event.repeat ? Number.isFinite(since) : event.key === "Enter" && since < TWICE_MS) {
      this.#chosenAt = event.timeStamp;
      return true;
    }
    // The host may copy by a key of its own. Any of the person's ends the press.
    if (event.location !== PRESSED_BY_HOST) this.#chosenAt = Number.NEGATIVE_INFINITY;
    // What is typed goes on where it was.
    if (this.#barActive >= 0 || this.#panels.length > 0) this.close();
    if (event.key !== "F10" || event.shiftKey || this.#bar.hidden) return false;
    this.#openFirst(0);
    return true;
  }

  /** The frame keeps the focus, so that what the menu does still happens there. */
  pressedInFrame(key: string): void {
    if (this.#panels.length > 0) this.#steer(key);
  }

  /** Alt, pressed and let go alone, goes to the menu bar and back. */
  keyUp(event: KeyboardEvent): void {
    if (event.key !== "Alt" || !this.#altAlone || this.#bar.hidden) return;
    this.#altAlone = false;
    if (this.#barActive >= 0) this.close();
    else this.#highlightBar(0);
  }

  #steer(key: string): void {
    const panel = this.#panels.at(-1);
    const isFirst = this.#panels.length <= 1;
    switch (key) {
      case "Escape":
        if (isFirst) this.close();
        else this.#closeLast();
        break;
      case "ArrowDown":
      case "ArrowUp":
      case "Home":
      case "End":
        if (panel) this.#step(panel, key);
        else this.#openFirst(this.#barActive);
        break;
      case "ArrowRight":
        if (panel && this.#openSubmenu()) this.#step(this.#panels.at(-1) ?? panel, "ArrowDown");
        else this.#stepBar(1);
        break;
      case "ArrowLeft":
        if (isFirst) this.#stepBar(-1);
        else this.#closeLast();
        break;
      case "Enter":
      case " ":
        if (!panel) this.#openFirst(this.#barActive);
        else if (this.#openSubmenu()) this.#step(this.#panels.at(-1) ?? panel, "ArrowDown");
        else this.#act(panel.items[panel.active]);
        break;
      default:
        this.#jumpTo(key);
    }
  }

  #openFirst(index: number): void {
    this.#openBarMenu(index);
    const panel = this.#panels.at(-1);
    if (panel) this.#step(panel, "ArrowDown");
  }

  #stepBar(by: number): void {
    if (this.#barActive < 0) return;
    const count = this.#barItems.length;
    const next = (this.#barActive + by + count) % count;
    if (this.#panels.length > 0) this.#openFirst(next);
    else this.#highlightBar(next);
  }

  #step(panel: Panel, key: string): void {
    const places = panel.items.flatMap(({ kind }, index) => (kind === "separator" ? [] : [index]));
    const at = places.indexOf(panel.active);
    const last = places.length - 1;
    const next = {
      ArrowDown: at === last ? 0 : at + 1,
      ArrowUp: at <= 0 ? last : at - 1,
      Home: 0,
      End: last,
    }[key];
    const index = places[next ?? 0];
    if (index !== undefined) this.#highlight(this.#panels.indexOf(panel), index);
  }

  /** A letter goes to the next item that begins with it. */
  #jumpTo(key: string): void {
    const panel = this.#panels.at(-1);
    if (!panel || key.length !== 1) return;
    const begins = ({ label }: DrawnMenuItem) =>
      label.toLocaleLowerCase().startsWith(key.toLocaleLowerCase());
    const later = panel.items.findIndex((item, index) => index > panel.active && begins(item));
    const found = later >= 0 ? later : panel.items.findIndex(begins);
    if (found >= 0) this.#highlight(this.#panels.indexOf(panel), found);
  }
}
