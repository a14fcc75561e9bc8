// What the desktop around our windows offers. Each says honestly where the system
// has none of it.

import type { MenuItem } from "./menus.ts";

export interface Tray {
  /** `template`: the system may draw the picture in its own colours. Undefined without a tray. */
  create(image: string, template: boolean): TrayIcon | undefined;
}

export interface TrayIcon {
  setTooltip(text: string): void;
  setMenu(template: readonly MenuItem[]): void;
  destroy(): void;
}

export interface Notices {
  create(notice: NoticeText): Notice;
}

/** All of it is plain text. */
export interface NoticeText {
  readonly title: string;
  readonly body: string;
  /** What a click does. Some desktops show a button for it, and heed no other click. */
  readonly action: string;
  /** Until the person closes it, on desktops that have such notices. */
  readonly stays?: boolean;
}

export interface Notice {
  show(): void;
  close(): void;
  onClick(callback: () => void): void;
  /** Closed by the system, the person or us. */
  onClose(callback: () => void): void;
}

export interface GlobalKeys {
  /**
   * False when another application holds the chord, or the system offers no such keys.
   * Some systems ask the person, and show the purpose. There people may say no, or choose other
   * keys: `onKeys` hears which, as an accelerator, also when they change them later.
   */
  register(
    accelerator: string,
    callback: () => void,
    purpose: string,
    onKeys: (accelerator: string) => void,
  ): Promise<boolean | "declined">;
  unregister(accelerator: string): void;
  unregisterAll(): void;
}
