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

type Answer = (event: KeyboardEvent) => boolean;

const answers = new Set<Answer>();
/** Those of parts that answer a key in place of all others while they have the focus. */
const claims = new Set<Answer>();

function hear(event: KeyboardEvent): void {
  // Without a shell, there is no menu that passes its keys on.
  if (isComposingEvent(event) || (event.type === MENU_KEY) !== hasCoreBridge()) return;
  // What the key opens has to have the focus before the next one.
  const isAnsweredBy = (answer: Answer) => flushSync(() => answer(event));
  const isClaimed = [...claims].some(isAnsweredBy);
  if (isClaimed || [...answers].filter(isAnsweredBy).length > 0) event.preventDefault();
}

if (typeof window !== "undefined") {
  addEventListener(MENU_KEY, hear as EventListener);
  addEventListener("keydown", hear);
}

/**
 * `answer` tells whether the page has such a command. The shell does what no page has. A part that
 * `claims` keys says yes only to those that are meant for it.
 */
export function useMenuKeys(answer: Answer, { claims: isClaim = false } = {}): void {
  const latest = useLatest(answer);
  useEffect(() => {
    const list = isClaim ? claims : answers;
    list.add(latest);
    return () => void list.delete(latest);
  }, [latest, isClaim]);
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
    if (kind === "navigate_to" && payload.panel === panel) run();
  });
  useMenuKeys((event) => {
    const isMeant = matchesShortcut(event, shortcut);
    if (isMeant) run();
    return isMeant;
  });
}
