// Commands of the menu. A page answers their keys itself, at once: whatever is typed next is meant
// for what they open. Whoever chooses them in the menu, or in another window, is heard of by an event.

import { MENU_KEY } from "@orvane/protocol/bridge";
import type { ShortcutId } from "@orvane/protocol/shortcuts";
import { useEffect } from "react";
import { flushSync } from "react-dom";
import { useCoreEvents } from "../data/hooks.ts";
import { useLatest } from "../data/latest.ts";
import { hasCoreBridge } from "../data/transport.ts";
import { isComposingEvent, isComposingText, matchesShortcut } from "./keys.ts";

const navigationTopic = ["navigation"] as const;

export type MenuKey = Pick<
  KeyboardEvent,
  "key" | "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey"
>;

/** Panels whose key was pressed in another window, and answered before the shell tells of it. */
const answered = new Map<string, number>();
const SHELL_TELLS_WITHIN_MS = 10_000;

export function answerAhead(panel: string, key: MenuKey): void {
  answered.set(panel, performance.now());
  dispatchEvent(new KeyboardEvent(MENU_KEY, { ...key, cancelable: true }));
}

export function isAnswered(panel: string): boolean {
  const since = answered.get(panel);
  answered.delete(panel);
  return since !== undefined && performance.now() - since < SHELL_TELLS_WITHIN_MS;
}

/**
 * `answer` tells whether the page has such a command. The shell does what no page has. A part of
 * the page that `claims` a key while it has the focus is asked before all others, and alone
 * answers it.
 */
export function useMenuKeys(
  answer: (event: KeyboardEvent) => boolean,
  { claims = false } = {},
): void {
  const latest = useLatest(answer);
  useEffect(() => {
    const onKey = (event: Event) => {
      const key = event as KeyboardEvent;
      if (isComposingEvent(key)) return;
      // What the key opens has to have the focus before the next one.
      if (!flushSync(() => latest(key))) return;
      key.preventDefault();
      if (claims) key.stopImmediatePropagation();
    };
    const type = hasCoreBridge() ? MENU_KEY : "keydown";
    addEventListener(type, onKey, { capture: claims });
    return () => removeEventListener(type, onKey, { capture: claims });
  }, [latest, claims]);
}

export function usePanelHotkey(
  panel: string,
  shortcut: ShortcutId,
  handler: () => void,
  { navigation = false } = {},
): void {
  const run = () => {
    if (!navigation || !isComposingText()) handler();
  };
  useCoreEvents(navigationTopic, ({ kind, payload }) => {
    if (kind === "navigate_to" && payload.panel === panel && !isAnswered(panel)) run();
  });
  useMenuKeys((event) => {
    const isMeant = matchesShortcut(event, shortcut);
    if (isMeant) run();
    return isMeant;
  });
}
