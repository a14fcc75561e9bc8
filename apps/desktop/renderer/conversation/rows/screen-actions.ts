import type { ScreenAction } from "@orvane/protocol/records/messages";
import type { TextFunction } from "../../i18n/provider.tsx";

const keys: Readonly<Record<string, string>> = {
  key: "key",
  scroll: "scroll",
  drag: "drag",
  set_value: "set",
  ax_action: "action",
  open_app: "open",
  get_state: "read",
  list_apps: "list",
  open: "open_page",
  navigate: "navigate",
  snapshot: "snapshot",
  read: "read_page",
  select: "select",
  wait: "wait",
  screenshot: "screenshot",
  close: "close",
};

/** One step that an agent takes on a screen, in words. */
export function screenActionText(
  t: TextFunction,
  { action, target = "", text = "", keys: chord = "", app }: ScreenAction,
): string {
  const special = {
    click: target ? "click" : "click_point",
    type: text ? "type" : "type_any",
  }[action];
  const step = t(`settings.threads.screen_${special ?? keys[action] ?? "tabs"}`, {
    target,
    text,
    keys: chord,
  });
  return app ? `${app} · ${step}` : step;
}
