// Says what was written beforehand, at the pace of somebody who writes.

import { setTimeout as pause } from "node:timers/promises";
import type { Reply } from "../answers/reply.ts";
import { writtenReply } from "../answers/written-reply.ts";
import type { AnswerSheet, Mind } from "./mind.ts";

const READING_MS = 500;
const STEP_MS = 60;
const STEP_CHARACTERS = 24;
/** Groups see that somebody writes, not what. */
const GROUP_WRITING_MS = 1100;
/** Nobody speaks over the one before. */
const GROUP_PAUSE_MS = 900;

/** `before` others of the group answer the same message first. */
export const scriptMind =
  (scripted: Reply, before: number): Mind =>
  async ({ place }, sheet) => {
    const isGroup = place.conversation.kind === "group";
    await pauseIn(sheet, READING_MS + (isGroup ? before * GROUP_PAUSE_MS : 0));
    const reply = await writtenReply(scripted);
    const { text, error, uses } = reply;
    const done = uses && { uses };
    // What was cut off has been there before.
    if (error) return reply;
    if (isGroup) {
      sheet.show({ reply: { text: "" }, stage: "responding" });
      await pauseIn(sheet, GROUP_WRITING_MS);
      return sheet.stopped.aborted ? { ...done, text: "" } : reply;
    }
    for (let end = 0; end < text.length; ) {
      if (sheet.stopped.aborted) return { ...done, text: text.slice(0, end) };
      end = nextStop(text, end + STEP_CHARACTERS);
      sheet.show({ reply: { text: text.slice(0, end) }, stage: "responding" });
      await pauseIn(sheet, STEP_MS);
    }
    return reply;
  };

/** The end of the word, as people write. */
function nextStop(text: string, from: number): number {
  const space = text.slice(from, from + 40).search(/\s/);
  return from >= text.length || space < 0 ? Math.min(text.length, from + 40) : from + space;
}

/** Ends early with the answer. */
const pauseIn = ({ stopped: signal }: AnswerSheet, durationMs: number) =>
  pause(durationMs, undefined, { signal }).catch(() => undefined);
