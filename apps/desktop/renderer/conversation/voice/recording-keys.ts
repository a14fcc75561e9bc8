import { type RefObject, useEffect } from "react";
import { isComposingEvent } from "../../design/keys.ts";
import type { VoiceRecorder } from "./recorder.ts";

/**
 * Escape and Enter while nothing else has the focus, which the text area gets back at
 * the end. They come first, since an open tooltip would keep Escape to itself.
 */
export function useRecordingKeys(
  recorder: VoiceRecorder,
  frame: RefObject<HTMLElement | null>,
  area: RefObject<HTMLElement | null>,
  isRecording: boolean,
): void {
  useEffect(() => {
    if (!isRecording) return undefined;
    const isFocusFree = () => document.activeElement === document.body;
    const onKey = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isComposingEvent(event)) return;
      const isInside = frame.current?.contains(document.activeElement);
      if (event.key === "Escape" && (isFocusFree() || isInside)) recorder.cancel("user");
      else if (event.key === "Enter" && isFocusFree()) recorder.stop();
      else return;
      event.preventDefault();
    };
    addEventListener("keydown", onKey, true);
    return () => {
      removeEventListener("keydown", onKey, true);
      if (isFocusFree()) area.current?.focus();
    };
  }, [recorder, frame, area, isRecording]);
}
