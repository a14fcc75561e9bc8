// Commands of the menu. In the shell the menu has the keys and sends an event; a
// page of its own listens to the keys itself.

import type { ShortcutId } from "@orvane/protocol/shortcuts";
import { useEffect, useRef } from "react";
import { useCoreEvents } from "../data/hooks.ts";
import { hasCoreBridge } from "../data/transport.ts";
import { isComposingEvent, isComposingText, matchesShortcut } from "./keys.ts";

const navigationTopic = ["navigation"] as const;

export function usePanelHotkey(
  panel: string,
  shortcut: ShortcutId,
  handler: () => void,
  { navigation = false } = {},
): void {
  const latest = useRef<() => void>(handler);
  latest.current = () => {
    if (!navigation || !isComposingText()) handler();
  };
  useCoreEvents(navigationTopic, ({ kind, payload }) => {
    if (kind === "navigate_to" && payload.panel === panel) latest.current();
  });
  useEffect(() => {
    if (hasCoreBridge()) return undefined;
    const onKey = (event: KeyboardEvent) => {
      if (isComposingEvent(event) || !matchesShortcut(event, shortcut)) return;
      event.preventDefault();
      latest.current();
    };
    addEventListener("keydown", onKey);
    return () => removeEventListener("keydown", onKey);
  }, [shortcut]);
}
