// The menu of a right click in a page of ours. The browser tells nobody what its
// spell checker would suggest, so corrections aren't among the items.

import type { ContextMenuRequest, MenuItem, Page, WindowHost } from "../../platform/host.ts";
import { shellText } from "../texts.ts";

export function installContextMenu(
  page: Page,
  { windows, menus, system }: Pick<WindowHost, "windows" | "menus" | "system">,
): void {
  page.onContextMenu((request) => {
    const window = windows.fromPage(page);
    const template = contextMenu(request, page, system.clipboardWriteText);
    if (window && template.length > 0) menus.popup(template, { window });
  });
}

export function contextMenu(
  { linkUrl, hasImage, editable, can, selection }: ContextMenuRequest,
  page: Pick<Page, "edit" | "copyImage">,
  copyText: (text: string) => void,
): MenuItem[] {
  const edit = (action: keyof typeof can, key: string): MenuItem => ({
    label: shellText(key),
    enabled: can[action],
    click: () => page.edit(action),
  });
  const copy = edit("copy", "desktop.menu.copy");
  const groups: MenuItem[][] = [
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
      : selection.trim() === ""
        ? []
        : [copy],
    editable ? [edit("selectAll", "desktop.menu.select_all")] : [],
  ];
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, at) => (at === 0 ? group : [{ type: "separator" } as const, ...group]));
}
