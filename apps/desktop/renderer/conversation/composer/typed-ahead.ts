// What is typed for a conversation that is still on its way, or that was left before it came. Its
// draft gets the words.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { ATTACHMENT_LIMIT } from "@orvane/protocol/records/drafts";
import { useEffect } from "react";
import { useCoreTransport, useWriterTransport } from "../../data/core-provider.tsx";
import { useLatest } from "../../data/latest.ts";
import { onWindowOpening } from "../../data/opening-windows.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useTypedTexts } from "../../data/typed-texts.ts";
import { unsavedOf } from "../../data/unsaved.ts";
import { composerOf, isJustBack, standInForComposer } from "../../design/focus.ts";
import { catchStrayKeys } from "../../design/stray-keys.ts";
import { takeOver } from "../../design/typed-for-main.ts";
import { writeInto } from "../../design/typing-undo.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { draftKeeperOf } from "./draft-keeper.ts";
import { useFilesFor } from "./staging.ts";
import { WaitingWords } from "./waiting-words.ts";
import { type PlaceAhead, WordsAhead } from "./words-ahead.ts";
import { WordsForWindow, WordsFromWindow } from "./words-for-window.ts";

const SHOWN_WITHIN_MS = 5000;
/** On a busy computer. */
const OPENS_WITHIN_MS = 30_000;
/** Some desktops leave the focus where it is, and the new window behind the others. */
const FOCUSED_WITHIN_MS = 500;

interface Destination extends PlaceAhead {
  readonly workspaceId: string;
  /** Undefined until it is found. A page has none. */
  convStreamId: ConvStreamId | null | undefined;
  found?: Promise<void>;
  /** The one that opens for it. */
  readonly window?: WordsForWindow;
}

const composerFor = (convStreamId: ConvStreamId) =>
  document.querySelector<HTMLTextAreaElement>(
    `textarea[data-composer="${CSS.escape(convStreamId)}"]:enabled`,
  );

/** It, or what stands in its place until then. Where neither is, the group's own counts. */
const boxFor = (convStreamId: ConvStreamId | null | undefined) => {
  const id = CSS.escape(convStreamId ?? "none");
  return document.querySelector(`[data-composer="${id}"], [data-composer-soon="${id}"]`);
};

/** A composer that is open hears of the new draft a little later. */
async function isShown(convStreamId: ConvStreamId, words: string): Promise<void> {
  const latest = performance.now() + SHOWN_WITHIN_MS;
  while (performance.now() < latest && composerFor(convStreamId)?.value.includes(words) === false)
    await new Promise((resolve) => setTimeout(resolve, 20));
}

export interface TypingWindow {
  /** The conversation for which this window was opened. The main window is for all of them. */
  readonly openedFor: ConvStreamId | null | undefined;
}

/**
 * Catches what people type, for the conversation that they are in or on the way to. The main window
 * does so for others, too.
 */
export function useTypingAhead({ openedFor }: TypingWindow): void {
  const isMain = openedFor === undefined;
  const { getState, getJourney, subscribe } = useWorkbenchActions();
  const core = useCoreTransport();
  const writer = useWriterTransport();
  const { t } = useI18n();
  const label = t("settings.agents.profile_start_thread");
  const texts = useTypedTexts();
  const latestTexts = useLatest(() => texts);
  const stageLatest = useLatest(useFilesFor().stageFor);

  useEffect(() => {
    const waiting = new WaitingWords({
      texts: latestTexts(),
      drafts: draftKeeperOf(writer),
      isShown,
    });

    /**
     * The conversation that is written to there. A moment after it is reached, the page still
     * shows the composer of the one before.
     */
    const writtenTo = (focused: Element | null): ConvStreamId | undefined => {
      const composer = composerOf(focused);
      const { composer: id, composerSoon } = composer?.dataset ?? {};
      const { activeConvStreamId: open, page } = getState();
      const isOpen = open && !page && !composer?.closest("[data-thread-panel]");
      return (isOpen && open) || id || composerSoon || undefined;
    };
    let opening: Destination | undefined;
    const windows = new Set<WordsForWindow>();
    const isAwaited = (focused: Element | null) => {
      if (opening?.isAwaited() || fromWindow?.isAwaited) return true;
      const { goingTo, activeConvStreamId, page } = getState();
      if (goingTo || page) return goingTo !== null;
      const isHeld = isJustBack() || waiting.isAddingTo(writtenTo(focused) ?? "");
      return isHeld || composerOf(focused)?.disabled === true || !activeConvStreamId;
    };
    const place = (focused: Element | null): Destination => {
      if (opening?.isAwaited()) return opening;
      const journey = getJourney();
      const { workspaceId } = journey;
      const isThere = getState().goingTo === null;
      const destination: Destination = {
        workspaceId,
        convStreamId: isThere ? writtenTo(focused) : undefined,
        isLeft: () => getJourney() !== journey,
        isAwaited: () => isAwaited(boxFor(destination.convStreamId)),
        composer() {
          const { convStreamId: id } = destination;
          const isHeld = isJustBack() || getState().goingTo !== null || fromWindow?.isAwaited;
          return id && !isHeld && !waiting.isAddingTo(id) ? composerFor(id) : null;
        },
      };
      if (!destination.convStreamId)
        destination.found = journey.end().then((id) => {
          destination.convStreamId = id;
        });
      return destination;
    };
    const ahead = new WordsAhead({
      label,
      isAwaited,
      place,
      async keep(destination, words, files) {
        // The page may end before a promise does.
        if (destination.convStreamId === undefined) await destination.found;
        const { workspaceId, convStreamId } = destination;
        if (!convStreamId) return;
        if (files.length > 0) stageLatest({ workspaceId, convStreamId }, ATTACHMENT_LIMIT, files);
        if (!words) return;
        if (destination.window) destination.window.give(words);
        else waiting.add({ workspaceId, convStreamId }, words);
      },
    });
    const fromWindow = isMain
      ? undefined
      : new WordsFromWindow({
          // Another window may have come to show the same conversation.
          shown() {
            const { activeConvStreamId: id } = getState();
            return id === openedFor ? id : null;
          },
          onOpening: () => ahead.look(),
          onWords: (words) => ahead.addBefore(words),
        });
    const early = window.orvane?.takeTypedEarly?.();
    const field = early ? (ahead.standIn(null) ?? composerOf(null)) : null;
    if (early && field) writeInto(field, early);
    const stayHere = () => {
      const left = opening;
      opening = undefined;
      if (!left) return;
      ahead.keep();
      left.window?.end();
    };
    const giveUpWindows = () => {
      stayHere();
      for (const window of windows) window.giveUp();
      windows.clear();
    };
    const stopOpening = onWindowOpening(({ shown, ...place }) => {
      const journey = getJourney();
      const latest = performance.now() + OPENS_WITHIN_MS;
      stayHere();
      // What is written here so far is for another place.
      ahead.keep();
      const isLeft = () => opening !== destination || getJourney() !== journey;
      const window = new WordsForWindow(place.convStreamId, (words) => waiting.add(place, words));
      windows.add(window);
      const destination: Destination = {
        ...place,
        window,
        isLeft,
        // That window gets the words.
        composer: () => null,
        isAwaited: () => !isLeft() && performance.now() < latest,
      };
      opening = destination;
      ahead.look();
      void shown.then(() =>
        setTimeout(() => opening === destination && stayHere(), FOCUSED_WITHIN_MS),
      );
    });
    // That window has the focus, or somebody has turned to this one again.
    addEventListener("blur", stayHere);
    addEventListener("pointerdown", stayHere, true);
    const stopTakingOver = isMain
      ? takeOver({
          opened: () => getJourney().end(),
          keep(convStreamId, words) {
            waiting.add({ workspaceId: getJourney().workspaceId, convStreamId }, words);
          },
        })
      : undefined;
    const forgetKeys = unsavedOf(core).beforeLeaving(() => {
      ahead.keep();
      giveUpWindows();
    });
    const stopKeys = catchStrayKeys(ahead.standIn);
    const stopLooking = subscribe(() => ahead.look());
    const stopStandingIn = standInForComposer((composer) =>
      ahead.standIn(composer)?.focus({ preventScroll: true }),
    );
    return () => {
      removeEventListener("blur", stayHere);
      removeEventListener("pointerdown", stayHere, true);
      stopOpening();
      giveUpWindows();
      stopTakingOver?.();
      stopStandingIn();
      stopLooking();
      stopKeys();
      forgetKeys();
      ahead.keep();
      ahead.dispose();
      fromWindow?.end();
      waiting.end();
    };
  }, [
    core,
    writer,
    isMain,
    openedFor,
    getJourney,
    getState,
    label,
    latestTexts,
    stageLatest,
    subscribe,
  ]);
  // Another account may have taken the page without a word.
  useEffect(() => () => void unsavedOf(writer).leave(), [writer]);
}
