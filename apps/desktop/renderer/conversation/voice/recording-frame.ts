// While speech is recorded the composer is a pill: its frame shrinks, and grows back to
// the height of what it holds. Only for that time the frame has a height of its own.

import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { isComposingEvent } from "../../design/keys.ts";
import type { VoiceRecorder } from "./recorder.ts";

const BORDERS_PX = 2;
const EMPTY_HEIGHT_PX = 90;
const GROWN_AFTER_MS = 280;

function shape(frame: HTMLElement, heightPx: number, radiusPx: number): void {
  frame.style.height = `${heightPx}px`;
  frame.style.borderRadius = `${radiusPx}px`;
  frame.style.overflow = "clip";
}

export function useRecordingShape(
  frame: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  isRecording: boolean,
): void {
  const wasRecording = useRef(false);
  useLayoutEffect(() => {
    const element = frame.current;
    if (!element || wasRecording.current === isRecording) return undefined;
    wasRecording.current = isRecording;
    if (isRecording) {
      shape(element, element.offsetHeight, 16);
      // A transition starts from what the page has laid out.
      element.getBoundingClientRect();
      shape(element, 52, 26);
      return undefined;
    }
    shape(element, (content.current?.offsetHeight || EMPTY_HEIGHT_PX) + BORDERS_PX, 16);
    const free = () => {
      element.style.height = "";
      element.style.borderRadius = "";
      element.style.overflow = "";
    };
    const onEnd = ({ target, propertyName }: TransitionEvent) => {
      if (target === element && propertyName === "height") free();
    };
    const timer = setTimeout(free, GROWN_AFTER_MS);
    element.addEventListener("transitionend", onEnd);
    return () => {
      clearTimeout(timer);
      element.removeEventListener("transitionend", onEnd);
    };
  }, [frame, content, isRecording]);
}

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
