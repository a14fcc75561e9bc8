// A window takes a moment to open. What is typed until it has the focus is written into the draft of
// its conversation, where that window finds it: this is one more message box of it, without a view.

import { type ComponentProps, useEffect, useLayoutEffect, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { type OpeningWindow, openingWindows } from "../../data/opening-windows.ts";
import { isComposingEvent } from "../../design/keys.ts";
import { useMessageDraft } from "./message-draft.ts";
import { usePasting } from "./pasting.ts";
import { useSending } from "./sending.ts";
import { useStaging } from "./staging.ts";

/**
 * Some desktops leave the focus where it is, and the new window behind the others. Whoever goes on
 * writing here until then finds their words there.
 */
const FOCUSED_WITHIN_MS = 3000;

/** The window that is opening, if any, and what ends the wait for it. */
export function useOpeningWindow() {
  const [opening, setOpening] = useState<OpeningWindow | null>(null);
  useEffect(() => openingWindows.on(setOpening), []);
  return { opening, forget: () => setOpening(null) };
}

interface OpeningBoxProps extends Pick<ComponentProps<"textarea">, "className" | "aria-label"> {
  readonly opening: OpeningWindow;
  readonly onEnd: () => void;
}

export function OpeningBox({ opening, onEnd, ...props }: OpeningBoxProps) {
  const { workspaceId, convStreamId, shown } = opening;
  const place = { workspaceId, convStreamId };
  const draft = useMessageDraft({
    place,
    takesReplies: true,
    onCaretMove: () => undefined,
  });
  const { area, text, handlers } = draft.words;
  const staging = useStaging(place);
  const onPaste = usePasting(staging.files, staging.stageFiles, draft.takeBack);
  const { send } = useSending({
    place,
    threadRootId: undefined,
    draft,
    staging,
    hasVoiceInput: false,
    isHeld: false,
    onSent: () => undefined,
  });
  const end = useLatest(onEnd);
  useLayoutEffect(() => {
    const before = document.activeElement as HTMLElement | null;
    const box = area.current;
    box?.focus({ preventScroll: true });
    let isThere = true;
    void shown.then(() => setTimeout(() => isThere && end(), FOCUSED_WITHIN_MS));
    return () => {
      isThere = false;
      if (document.activeElement === box) before?.focus({ preventScroll: true });
    };
  }, [area, shown, end]);
  return (
    <textarea
      ref={area}
      tabIndex={-1}
      value={text}
      {...handlers}
      onPaste={onPaste}
      onKeyDown={(event) => {
        if (event.key !== "Enter" || event.shiftKey || isComposingEvent(event.nativeEvent)) return;
        event.preventDefault();
        send();
      }}
      // That window has the focus, or somebody has turned to this one again.
      onBlur={end}
      {...props}
    />
  );
}
