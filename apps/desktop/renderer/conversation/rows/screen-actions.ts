/*
 * Puts a step that an agent takes on a screen into words. screenActionText has stepOf choose the
 * ending of a translation key and fills the text with the step's own details.
 */
import type { ScreenAction } from "@orvane/protocol/records/messages";
import type { TextFunction } from "../../i18n/provider.tsx";

const steps = {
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
} as const;

function stepOf({ action, target, text }: ScreenAction) {
  if (action === "click") return target ? "click" : "click_point";
  if (action === "type") return text ? "type" : "type_any";
  // hasOwn keeps inherited names such as "constructor" from matching; an action that isn't in the
  // table reads as "tabs".
  return Object.hasOwn(steps, action) ? steps[action as keyof typeof steps] : "tabs";
}

/** One step that an agent takes on a screen, in words. */
export function screenActionText(t: TextFunction, step: ScreenAction): string {
  const { target = "", text = "", keys = "", app } = step;
  // A program names its steps itself.
  if (step.action === "step") return text;
  // An "open_app" step takes its text from settings.threads.screen_open.
  const words = t(`settings.threads.screen_${stepOf(step)}`, { target, text, keys });
  return app ? `${app} · ${words}` : words;
}
