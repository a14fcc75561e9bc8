// A menu that a page describes and the host shows over it.

import { isRecord } from "@orvane/protocol/raw-record";
import type { MenuItem, WindowHost } from "../../platform/host.ts";

const MAX_ITEMS = 32;

/** The chosen entry's id, or null when the menu is dismissed or has no entry. */
export function showPopupMenu(
  menus: WindowHost["menus"],
  window: Parameters<typeof menus.popup>[1]["window"] | null,
  request: unknown,
): Promise<string | null> {
  return new Promise((resolve) => {
    const template = isRecord(request) ? popupTemplate(request.items, resolve) : [];
    if (!window || window.isDestroyed() || !isRecord(request) || template.length === 0) {
      resolve(null);
      return;
    }
    const { x, y } = request;
    menus.popup(template, {
      window,
      ...(Number.isFinite(x) && Number.isFinite(y) && { x: Number(x), y: Number(y) }),
      // A choice can arrive just after the menu has closed.
      onClose: () => setTimeout(resolve, 0, null),
    });
  });
}

export function popupTemplate(items: unknown, choose: (id: string) => void): MenuItem[] {
  const template: MenuItem[] = [];
  const endsWithEntry = () => template.length > 0 && template.at(-1)?.type !== "separator";
  for (const item of Array.isArray(items) ? items.slice(0, MAX_ITEMS) : []) {
    if (!isRecord(item)) continue;
    const { id, label, enabled, checked } = item;
    if (item.type === "separator") {
      if (endsWithEntry()) template.push({ type: "separator" });
    } else if (typeof id === "string" && typeof label === "string" && label.trim() !== "") {
      template.push({
        label,
        enabled: enabled !== false,
        ...(typeof checked === "boolean" && { type: "checkbox" as const, checked }),
        click: () => choose(id),
      });
    }
  }
  if (template.length > 0 && !endsWithEntry()) template.pop();
  return template;
}
