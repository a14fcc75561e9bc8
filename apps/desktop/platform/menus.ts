// Menus as the shell describes them. The host draws them in its windows and
// matches their accelerators before a page sees the keys.

import type { HostWindow } from "./host.ts";

export interface Menus {
  /** Replaces the old one whole. */
  setApplicationMenu(template: readonly MenuItem[]): void;
  /** The menu opens at the pointer unless there is a place. */
  popup(
    template: readonly MenuItem[],
    options: {
      readonly window: HostWindow;
      readonly x?: number;
      readonly y?: number;
      onClose?(): void;
    },
  ): void;
}

/** What the host does by itself when such an item is chosen. */
export type MenuRole =
  | "services"
  | "hide"
  | "hideOthers"
  | "unhide"
  | "quit"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "pasteAndMatchStyle"
  | "selectAll"
  | "reload"
  | "forceReload"
  | "resetZoom"
  | "zoomIn"
  | "zoomOut"
  | "fullScreen"
  | "minimize"
  | "zoom"
  | "front"
  | "window"
  | "help";

export interface MenuItem {
  readonly label?: string;
  readonly enabled?: boolean;
  readonly checked?: boolean;
  readonly type?: "separator" | "checkbox";
  readonly submenu?: readonly MenuItem[];
  readonly role?: MenuRole;
  /** The chord, as in "CommandOrControl+Shift+F". */
  readonly accelerator?: string;
  /** The accelerator is shown, and somebody else acts on it. */
  readonly showOnly?: boolean;
  click?(context: { readonly window: HostWindow | null; readonly byAccelerator: boolean }): void;
}

/** What a person has right-clicked in a page. */
export interface ContextMenuRequest {
  readonly x: number;
  readonly y: number;
  /** The word at that place, or "" where it is right or can't be changed. */
  readonly misspelled: string;
  readonly suggestions: readonly string[];
  readonly selection: string;
  readonly linkUrl: string;
  readonly hasImage: boolean;
  readonly editable: boolean;
  readonly can: Readonly<Record<"cut" | "copy" | "paste" | "selectAll", boolean>>;
}

export type EditAction = Extract<
  MenuRole,
  "undo" | "redo" | "cut" | "copy" | "paste" | "pasteAndMatchStyle" | "selectAll"
>;
