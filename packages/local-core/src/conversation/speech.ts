// What people say instead of writing it. A model server turns it into text, which joins the
// draft in the composer. Without such a server there is no microphone.

import type { SpeechCapabilities, SpokenDraft } from "@orvane/protocol/records/speech";
import type { Command, LastingCommand, Query } from "../call.ts";
import { fail } from "../failure.ts";
import { text } from "../input.ts";
import { getDraft } from "./drafts.ts";

const MOST_BYTES = 24 * 1024 * 1024;
const LONGEST_MS = 10 * 60_000;

export const speechCapabilities: Query<"speech.getCapabilities"> = ({
  core,
}): SpeechCapabilities => {
  const enabled = core.models.hears;
  return {
    enabled,
    realtime: { enabled: false, max_duration_ms: 0 },
    accepted_mime_types: enabled ? ["audio/webm"] : [],
    max_file_bytes: enabled ? MOST_BYTES : 0,
    max_duration_ms: enabled ? LONGEST_MS : 0,
  };
};

export const speechMissing = (): never =>
  fail("not_found", "speech_disabled", "Voice input needs a service that is not connected");

/** The recordings that are being written down, by their streams. */
const running = new Map<string, AbortController>();

export const transcribeFile: LastingCommand<"speech.transcribeFile"> = async (call, args) => {
  const { models } = call.core;
  if (!models.hears) speechMissing();
  const bytes = Buffer.from(text(args, "data"), "base64");
  if (bytes.length > MOST_BYTES)
    fail("validation", "speech_audio_too_large", "The recording is too long");
  const streamId = text(args, "streamId");
  const stop = new AbortController();
  running.set(streamId, stop);
  let said: string;
  try {
    said = await models.writeDown(bytes, text(args, "language"), stop.signal);
  } catch (error) {
    if (stop.signal.aborted) fail("validation", "speech_cancelled", "It was given up");
    console.error("[Core] a recording could not be written down:", error);
    fail("internal", "speech_interrupted", "The server could not write it down");
  } finally {
    running.delete(streamId);
  }
  if (said === "") fail("validation", "speech_no_speech", "Nothing was heard");
  const { draft } = getDraft(call, args) as { draft: SpokenDraft | null };
  const before = draft?.text ?? "";
  const joined = before === "" || /\s$/.test(before) ? before + said : `${before} ${said}`;
  return { draft: { ...draft, text: joined } };
};

export const cancelSpeech: Command<"speech.cancel"> = (_call, args) => {
  running.get(text(args, "streamId"))?.abort();
};
