// The icon in a Linux panel. Panels that show such icons watch for them on the bus
// and draw icon and menu themselves, out of what is offered here.

import { basename, dirname, extname } from "node:path";
import type { DefinedInterface } from "dbus-native";
import { parseAccelerator } from "../accelerators.ts";
import type { MenuItem, Off, Tray, TrayIcon } from "../host.ts";
import { keyName } from "./key-name.ts";
import type { MessageBus } from "./message-bus.ts";
import type { Applicant } from "./services.ts";

const ITEM = "/StatusNotifierItem";
const MENU = "/StatusNotifierItem/Menu";
/** A panel says by this name that it shows icons. */
const PANEL = "org.kde.StatusNotifierWatcher";
/** What people choose for all of their desktop, such as a dark look. */
const SETTINGS = "org.freedesktop.portal.Settings";

type Variant = readonly [signature: string, value: unknown];
type Properties = readonly (readonly [name: string, value: Variant])[];
/** A menu item with its number, as the panel's protocol draws trees. */
type Layout = readonly [id: number, properties: Properties, children: readonly Variant[]];

export class BusTray implements Tray {
  readonly #bus: MessageBus;
  readonly #application: () => Omit<Applicant, "id">;

  constructor(bus: MessageBus, application: () => Omit<Applicant, "id">) {
    this.#bus = bus;
    this.#application = application;
  }

  /**
   * Panels draw a picture in their own colours when its name says so. Cinnamon looks for such a name
   * in its theme alone: there, the application's own picture shows.
   */
  create(image: string, template: boolean): TrayIcon {
    const { name, icon } = this.#application();
    const isCinnamon = process.env.XDG_CURRENT_DESKTOP?.includes("Cinnamon") === true;
    const picture = template && isCinnamon ? icon : image;
    const file = basename(picture, extname(picture));
    return new BusTrayIcon(this.#bus, name, {
      folder: dirname(picture),
      name: template && !isCinnamon ? `${file}-symbolic` : file,
    });
  }
}

class BusTrayIcon implements TrayIcon {
  #tooltip = "";
  #items: readonly MenuItem[] = [];
  /** The items by their number; the first is the menu itself. */
  #numbered: readonly (MenuItem | undefined)[] = [undefined];
  #revision = 1;
  #menu: DefinedInterface | undefined;
  readonly #offered: Promise<readonly Off[]>;

  readonly #bus: MessageBus;
  readonly #name: string;
  readonly #icon: { readonly folder: string; readonly name: string };

  constructor(
    bus: MessageBus,
    name: string,
    icon: { readonly folder: string; readonly name: string },
  ) {
    this.#bus = bus;
    this.#name = name;
    this.#icon = icon;
    this.#offered = this.#offer();
    this.#offered.catch((error) => console.warn("[Desktop] no icon in the panel:", error));
  }

  setTooltip(text: string): void {
    this.#tooltip = text;
  }

  setMenu(template: readonly MenuItem[]): void {
    this.#items = template;
    this.#revision += 1;
    this.#layout();
    this.#menu?.emit.LayoutUpdated?.(this.#revision, 0);
  }

  destroy(): void {
    const take = (offs: readonly Off[]) => {
      for (const off of offs) off();
    };
    this.#offered.then(take, () => undefined);
  }

  async #offer(): Promise<readonly Off[]> {
    const { defineInterface } = await import("dbus-native");
    const item = defineInterface(this.#describeItem());
    this.#menu = defineInterface(this.#describeMenu());
    const offs = [
      await this.#bus.offer(MENU, this.#menu),
      await this.#bus.offer(ITEM, item),
      // Panels may start after us, and start anew.
      this.#bus.on(
        { interface: "org.freedesktop.DBus", member: "NameOwnerChanged" },
        ({ body: [name, , owner] = [] }) => {
          if (name === PANEL && owner !== "") void this.#register();
        },
      ),
      // KDE draws the picture in its panel's new colours only when it is told of another.
      this.#bus.on({ interface: SETTINGS, member: "SettingChanged" }, () => item.emit.NewIcon?.()),
    ];
    await this.#register();
    return offs;
  }

  async #register(): Promise<void> {
    const panel = { destination: PANEL, path: "/StatusNotifierWatcher", interface: PANEL };
    const call = { ...panel, member: "RegisterStatusNotifierItem", signature: "s", body: [ITEM] };
    await this.#bus
      .call(call)
      .catch((error) => console.warn("[Desktop] no panel shows the icon yet:", error.message));
  }

  #describeItem() {
    const read = (type: string, get: () => unknown) => ({ type, access: "read" as const, get });
    return {
      name: "org.kde.StatusNotifierItem",
      properties: {
        Category: read("s", () => "Communications"),
        Id: read("s", () => this.#name),
        Title: read("s", () => this.#name),
        Status: read("s", () => "Active"),
        IconName: read("s", () => this.#icon.name),
        IconThemePath: read("s", () => this.#icon.folder),
        ToolTip: read("(sa(iiay)ss)", () => ["", [], this.#tooltip, ""]),
        ItemIsMenu: read("b", () => true),
        Menu: read("o", () => MENU),
      },
      signals: { NewIcon: { args: {} } },
      methods: {
        // The menu opens by any click. Only a panel that draws no menus calls this, and gets
        // what stands first in it.
        Activate: { in: { x: "i", y: "i" }, handler: () => click(this.#numbered[1]) },
      },
    };
  }

  #describeMenu() {
    const told = (id: number, event: string) => {
      if (event === "clicked") click(this.#numbered[id]);
    };
    return {
      name: "com.canonical.dbusmenu",
      properties: { Version: { type: "u", access: "read" as const, value: 3 } },
      signals: { LayoutUpdated: { args: { revision: "u", parent: "i" } } },
      methods: {
        GetLayout: {
          in: { parentId: "i", recursionDepth: "i", propertyNames: "as" },
          out: { revision: "u", layout: "(ia{sv}av)" },
          handler: () => ({ revision: this.#revision, layout: this.#layout() }),
        },
        GetGroupProperties: {
          in: { ids: "ai", propertyNames: "as" },
          out: { properties: "a(ia{sv})" },
          handler: ({ ids }: { ids: number[] }) =>
            ids.flatMap((id) => {
              const item = this.#numbered[id];
              return item ? [[id, properties(item)]] : [];
            }),
        },
        Event: {
          in: { id: "i", eventId: "s", data: "v", timestamp: "u" },
          handler: ({ id, eventId }: { id: number; eventId: string }) => told(id, eventId),
        },
        AboutToShow: { in: { id: "i" }, out: { needUpdate: "b" }, handler: () => false },
        // Some panels know only these two, which tell of several items at once.
        EventGroup: {
          in: { events: "a(isvu)" },
          out: { idErrors: "ai" },
          handler({ events }: { events: [id: number, eventId: string][] }) {
            for (const [id, eventId] of events) told(id, eventId);
            return [];
          },
        },
        AboutToShowGroup: {
          in: { ids: "ai" },
          out: { updatesNeeded: "ai", idErrors: "ai" },
          handler: () => ({ updatesNeeded: [], idErrors: [] }),
        },
      },
    };
  }

  #layout(): Layout {
    const numbered: (MenuItem | undefined)[] = [undefined];
    const draw = (item: MenuItem): Variant => {
      const id = numbered.push(item) - 1;
      return ["(ia{sv}av)", [id, properties(item), (item.submenu ?? []).map(draw)]];
    };
    const children = this.#items.map(draw);
    this.#numbered = numbered;
    return [0, [["children-display", ["s", "submenu"]]], children];
  }
}

function click(item: MenuItem | undefined): void {
  if (item?.enabled !== false) item?.click?.({ window: null, byAccelerator: false });
}

function shortcutOf(accelerator: string): Variant {
  const { key, ctrl, alt, shift, meta } = parseAccelerator(accelerator, "linux");
  const held = [ctrl && "Control", alt && "Alt", shift && "Shift", meta && "Super"];
  return ["aas", [[...held.filter(Boolean), keyName(key)]]];
}

function properties(item: MenuItem): Properties {
  const { label = "", enabled, type, checked, submenu, accelerator } = item;
  if (type === "separator") return [["type", ["s", "separator"]]];
  return [
    // An underscore would mark the next letter as the item's key.
    ["label", ["s", label.replaceAll("_", "__")]],
    ["enabled", ["b", enabled !== false]],
    ...(accelerator ? ([["shortcut", shortcutOf(accelerator)]] as const) : []),
    ...(type === "checkbox"
      ? ([
          ["toggle-type", ["s", "checkmark"]],
          ["toggle-state", ["i", checked ? 1 : 0]],
        ] as const)
      : []),
    ...(submenu ? ([["children-display", ["s", "submenu"]]] as const) : []),
  ];
}
