// The message box of a conversation that is still being found or made. What is written here goes on
// in its composer, or into its draft, should another place be chosen first.

import { useLayoutEffect, useRef, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { isCovered } from "../../design/focus.ts";
import { isComposingEvent } from "../../design/keys.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { draftsOf } from "./drafts.ts";
import { composerBox } from "./frame.tsx";
import { filesFromClipboard } from "./pasted-files.ts";

/** A window may have the keys before its page can take them. */
export const takeTypedEarly = (): string => window.orvane?.takeTypedEarly?.() ?? "";

/**
 * The text area is uncontrolled: the journey object holds the text, the entered messages and the
 * files, and the handlers change it in place without a render.
 */
export function BoxAhead() {
  const { t } = useI18n();
  const { subscribe, getJourney, getState } = useWorkbenchActions();
  const drafts = draftsOf(useWriterTransport());
  const journey = useSyncExternalStore(subscribe, getJourney);
  const area = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    const box = area.current;
    if (!box) return undefined;
    // Added to and not assigned, as the journey may hold text already: "Hel" with "lo" typed early
    // shows as "Hello".
    journey.typed += takeTypedEarly();
    box.value = journey.typed;
    if (!isCovered()) box.focus();
    return () => {
      // Runs on unmount or when another journey comes. While this journey is still the current
      // one, nothing is written. Otherwise everything goes into the draft of the place it ends at,
      // behind the text already there: entered "a" and "b" with "c" in the box add "a\nb\nc".
      const text = [...journey.sent.map((message) => message.text), journey.typed].join("\n");
      if (getJourney() === journey || !text) return;
      void journey.end().then((place) => {
        if (!place) return;
        const before = drafts.read(place.convStreamId);
        drafts.write(place, { ...before, text: before.text + text });
      });
    };
  }, [journey, getJourney, drafts]);
  return (
    <div data-composer-surface="main" className={composerBox}>
      <textarea
        ref={area}
        data-composer=""
        dir="auto"
        rows={1}
        aria-label={t("settings.agents.profile_start_thread")}
        onChange={({ target }) => {
          journey.typed = target.value;
        }}
        onKeyDown={(event) => {
          const { key, shiftKey, nativeEvent, currentTarget } = event;
          if (key !== "Enter" || shiftKey || isComposingEvent(nativeEvent)) return;
          event.preventDefault();
          // It stays in sight while nobody can have it.
          if (getState().goingTo?.retry) return;
          // splice(0) empties the list in place and hands its files to this message, so that the
          // next one starts without them. Blanks without a file push nothing, yet the box is
          // cleared.
          const message = { text: currentTarget.value, files: journey.files.splice(0) };
          if (message.text.trim() || message.files.length > 0) journey.sent.push(message);
          currentTarget.value = "";
          journey.typed = "";
        }}
        onPaste={(event) => {
          // Names held already go along, and a paste that yields no files is left to the browser
          // as text.
          const taken = journey.files.map(({ name }) => name);
          const files = filesFromClipboard(event.clipboardData, taken);
          if (files.length > 0) event.preventDefault();
          journey.files.push(...files);
        }}
        onCompositionStart={({ currentTarget }) => {
          // The promise settles with the end of this composition; the listener goes after one use,
          // since each composition adds its own.
          const { promise, resolve } = Promise.withResolvers<void>();
          journey.composed = promise;
          currentTarget.addEventListener("compositionend", () => resolve(), { once: true });
        }}
        className="field-sizing-content max-h-[min(200px,35vh)] min-h-[50px] w-full resize-none bg-transparent px-4 pt-3.5 pb-1 text-prose outline-none"
      />
      <div className="h-10" />
    </div>
  );
}
