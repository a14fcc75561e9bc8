// Some keys open a field of the main window, from wherever they are pressed. Until that window has
// the focus, what is typed for the field still arrives where the key was pressed. It is kept out of
// the message there. The windows tell each other at once, ahead of the shell: the main one may have
// the focus before it has heard what to open.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { useEffect } from "react";
import { useWorkbenchActions } from "../data/store/workbench-store.tsx";
import { isComposingText, matchesShortcut } from "./keys.ts";
import { answerAhead, type MenuKey, useMenuKeys } from "./panel-hotkey.ts";
import { writeInto } from "./typing-undo.ts";

const openers = [
  ["commandPalette", "command_palette"],
  ["new", "new"],
  ["searchMessages", "search"],
] as const;

type News = { readonly panel: string; readonly key: MenuKey } | { readonly typed: string };

const CHANNEL = "typed for the main window";
/** On some desktops the main window may not come forward. */
const LONGEST_MS = 3000;

/** For windows that have no such fields. */
export function useTypingForMain(): void {
  useMenuKeys((event) => {
    const panel = openers.find(([shortcut]) => matchesShortcut(event, shortcut))?.[1];
    if (panel) handOver(panel, event);
    return false;
  });
}

let end: (() => void) | undefined;

export function handOver(panel: string, event: KeyboardEvent): void {
  end?.();
  const channel = new BroadcastChannel(CHANNEL);
  const tell = (news: News) => channel.postMessage(news);
  const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
  tell({ panel, key: { key, code, ctrlKey, metaKey, altKey, shiftKey } });

  const before = document.activeElement;
  const field = document.createElement("textarea");
  field.ariaHidden = "true";
  field.tabIndex = -1;
  field.className = "pointer-events-none fixed bottom-0 left-1/2 h-12 w-60 opacity-0";
  const pass = () => {
    if (field.value) tell({ typed: field.value });
    field.value = "";
  };
  field.addEventListener("input", () => {
    if (!isComposingText()) pass();
  });
  end = () => {
    end = undefined;
    clearTimeout(timer);
    pass();
    channel.close();
    if (document.activeElement === field && before instanceof HTMLElement)
      before.focus({ preventScroll: true });
    field.remove();
  };
  const timer = setTimeout(end, LONGEST_MS);
  document.body.append(field);
  field.focus({ preventScroll: true });
  // The other window has the focus, or somebody has clicked elsewhere in this one.
  field.addEventListener("blur", () => end?.());
}

/** For the window that has them. */
export function useKeysFromElsewhere(): void {
  const { getJourney } = useWorkbenchActions();
  useEffect(() => takeOver(() => getJourney().end()), [getJourney]);
}

/** `opened` tells which conversation the panel has led to. */
export function takeOver(opened: () => Promise<ConvStreamId | null>): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  let composer: Promise<string> | undefined;
  let last = Promise.resolve();
  const type = async (typed: string) => {
    const [words = "", ...message] = typed.split("\n");
    await typeInto(composer ? await composer : PANEL_FIELD, words);
    if (message.length === 0 || composer) return;
    // The first Enter is for the panel. What follows waits, unsent, where that has led.
    await pressEnter();
    composer = opened().then(composerOf);
    await typeInto(await composer, message.join("\n"));
  };
  channel.addEventListener("message", ({ data }: MessageEvent<News>) => {
    if ("typed" in data) {
      last = last.then(() => type(data.typed));
      return;
    }
    composer = undefined;
    answerAhead(data.panel, data.key);
  });
  return () => channel.close();
}

const PANEL_FIELD = "[role=dialog]:not([data-closed]) input";
const composerOf = (convStreamId: ConvStreamId | null) =>
  `[data-composer="${CSS.escape(convStreamId ?? "none")}"]:enabled`;

async function pressEnter(): Promise<void> {
  // The list below the field follows what is typed.
  await new Promise((resolve) => setTimeout(resolve));
  const enter = { key: "Enter", bubbles: true, cancelable: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", enter));
}

async function typeInto(selector: string, words: string): Promise<void> {
  if (!words) return;
  const latest = performance.now() + LONGEST_MS;
  let field = document.querySelector<HTMLInputElement>(selector);
  while (!field && performance.now() < latest) {
    await new Promise((resolve) => setTimeout(resolve, 10));
    field = document.querySelector(selector);
  }
  if (field) writeInto(field, words);
}
