// Some keys open a field of the main window, from wherever they are pressed. Until that window has
// the focus, what is typed for the field still arrives where the key was pressed. It is kept out of
// the message there. The windows tell each other at once, ahead of the shell: the main one may have
// the focus before it has heard what to open.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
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
/** A conversation that isn't there by then may never be. */
const OPENED_WITHIN_MS = 15_000;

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

export interface PanelsEnd {
  /** Tells which conversation the panel has led to. */
  readonly opened: () => Promise<ConvStreamId | null>;
  /** Takes the words for one that doesn't open. */
  readonly keep: (convStreamId: ConvStreamId, words: string) => void;
}

/** For the window that has them. */
export function takeOver({ opened, keep }: PanelsEnd): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  /** Where words go once the panel has led to a conversation. */
  let write: ((words: string) => void) | undefined;
  let last = Promise.resolve();
  let panels = 0;
  /** An Enter behind a message sends nothing, and begins a line if more comes. */
  let breaks = "";
  const writeOn = (typed: string) => {
    const all = breaks + typed;
    const words = all.replace(/\n+$/, "");
    breaks = all.slice(words.length);
    if (words) write?.(words);
  };
  const type = async (typed: string, panel: number) => {
    if (write) {
      writeOn(typed);
      return;
    }
    const isOver = () => panel !== panels;
    const [words = "", ...message] = typed.split("\n");
    const field = words && (await fieldWithin(LONGEST_MS, PANEL_FIELD, isOver));
    if (field) writeInto(field, words);
    if (message.length === 0) return;
    // The first Enter is for the panel. What follows waits, unsent, where that has led.
    await pressEnter();
    const convStreamId = await opened();
    if (!convStreamId) {
      write = () => undefined;
      return;
    }
    const composer = composerOf(convStreamId);
    const isOpen = (await fieldWithin(OPENED_WITHIN_MS, composer, isOver)) !== null;
    write = (more) => {
      const box = isOpen && document.querySelector<FieldOfPage>(composer);
      if (box) writeInto(box, more);
      else keep(convStreamId, more);
    };
    writeOn(message.join("\n"));
  };
  channel.addEventListener("message", ({ data }: MessageEvent<News>) => {
    if ("typed" in data) {
      const panel = panels;
      last = last.then(() => type(data.typed, panel));
      return;
    }
    panels += 1;
    last = last.then(() => {
      write = undefined;
      breaks = "";
    });
    answerAhead(data.panel, data.key);
  });
  return () => channel.close();
}

const PANEL_FIELD = "[role=dialog]:not([data-closed]) input";
const composerOf = (convStreamId: ConvStreamId) =>
  `[data-composer="${CSS.escape(convStreamId)}"]:enabled`;

async function pressEnter(): Promise<void> {
  // The list below the field follows what is typed.
  await new Promise((resolve) => setTimeout(resolve));
  const enter = { key: "Enter", bubbles: true, cancelable: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", enter));
}

type FieldOfPage = HTMLInputElement | HTMLTextAreaElement;

async function fieldWithin(
  longestMs: number,
  selector: string,
  isOver: () => boolean,
): Promise<FieldOfPage | null> {
  const latest = performance.now() + longestMs;
  let field = document.querySelector<FieldOfPage>(selector);
  while (!field && performance.now() < latest && !isOver()) {
    await new Promise((resolve) => setTimeout(resolve, 10));
    field = document.querySelector(selector);
  }
  return field;
}
