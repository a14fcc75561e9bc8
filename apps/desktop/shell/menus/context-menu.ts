// The menu of a right click in a page of ours. The browser tells nobody what its
// spell checker would suggest, so corrections aren't among the items.

import type { PlainDesktopTextKey } from "@orvane/protocol/i18n/desktop/en";
import type { ContextMenuRequest, MenuItem, Page, WindowHost } from "../../platform/host.ts";
import { shellText } from "../texts.ts";

const LOOK_UP_LENGTH = 24;

interface MenuActions {
  copyText(text: string): void;
  /** Only a Mac has a dictionary for everybody. */
  readonly lookUp?: ((text: string) => void) | undefined;
}

export function installContextMenu(
  page: Page,
  { app, windows, menus, system }: Pick<WindowHost, "app" | "windows" | "menus" | "system">,
): void {
  const lookUp = (text: string) =>
    void system
      .openExternal(`dict://${encodeURIComponent(text)}`)
      .catch((error) => console.warn("[Main] the dictionary did not open:", error));
  const actions = {
    copyText: system.clipboardWriteText,
    lookUp: app.os === "macos" ? lookUp : undefined,
  };
  page.onContextMenu((request) => {
    const window = windows.fromPage(page);
    const template = contextMenu(request, page, actions);
    if (window && template.length > 0) menus.popup(template, { window });
  });
}

export function contextMenu(
  { linkUrl, hasImage, editable, can, selection }: ContextMenuRequest,
  page: Pick<Page, "edit" | "copyImage">,
  { copyText, lookUp }: MenuActions,
): MenuItem[] {
  const selected = selection.trim().replace(/\s+/g, " ");
  const shortened =
    selected.length > LOOK_UP_LENGTH ? `${selected.slice(0, LOOK_UP_LENGTH)}…` : selected;
  const edit = (action: keyof typeof can, key: PlainDesktopTextKey): MenuItem => ({
    label: shellText(key),
    enabled: can[action],
    click: () => page.edit(action),
  });
  const copy = edit("copy", "desktop.menu.copy");
  const groups: MenuItem[][] = [
    lookUp && selected !== ""
      ? [
          {
            label: shellText("desktop.menu.look_up", { text: shortened }),
            click: () => lookUp(selected),
          },
        ]
      : [],
    [
      ...(/^(?:https?|mailto):/i.test(linkUrl)
        ? [{ label: shellText("desktop.menu.copy_link"), click: () => copyText(linkUrl) }]
        : []),
      ...(hasImage
        ? [{ label: shellText("desktop.menu.copy_image"), click: () => page.copyImage() }]
        : []),
    ],
    editable
      ? [edit("cut", "desktop.menu.cut"), copy, edit("paste", "desktop.menu.paste")]
      : selected === ""
        ? []
        : [copy],
    editable ? [edit("selectAll", "desktop.menu.select_all")] : [],
  ];
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, at) => (at === 0 ? group : [{ type: "separator" } as const, ...group]));
}
