// What people say instead of writing it. A model server turns it into text, which joins the
// draft in the composer. Without such a server there is no microphone.

import { openAsBlob } from "node:fs";
import { type ModelServers, ModelTrouble, mostUsageOfSpeech } from "@orvane/model-servers";
import type { ModelTroubleKind } from "@orvane/protocol/answer-troubles";
import type { CoreErrorCode } from "@orvane/protocol/error-codes";
import type { SpeechCapabilities, SpokenDraft } from "@orvane/protocol/records/speech";
import type { Call, Command, LastingCommand, Query } from "../call.ts";
import { fail } from "../failure.ts";
import { isOfHouse } from "../house-rules.ts";
import { optionalText, text } from "../input.ts";
import { costOf, noteUse } from "../teammates/minds/model-use.ts";
import { requireRole, roleIn } from "../workspace/access.ts";
import type { Reservations } from "../workspace/spending.ts";
import { findPlace } from "./access.ts";
import { BYTES_PER_SECOND, Dictation, joined, WAVE, waveOf } from "./dictation.ts";
import { HERE, latestDraft } from "./drafts.ts";

const MOST_BYTES = 24 * 1024 * 1024;
const LONGEST_MS = 10 * 60_000;
const LONGEST_DICTATION_MS = 60_000;
const SHORTEST_SECONDS = 0.5;
/** Of a recording that is sent as a whole, as pages make them. */
const COMPRESSED_BYTES_PER_SECOND = 8000;
/** The ledger's name for it. */
const SPEECH = "speech";

interface Needs {
  readonly models: ModelServers;
  readonly recordings: Recordings;
  readonly reservations: Reservations;
}

export const speechCapabilities: Query<"speech.getCapabilities", Needs> = (
  { core, store, caller, account },
  args,
): SpeechCapabilities => {
  const workspaceId = text(args, "workspaceId");
  // To strangers, a workspace of others looks like one that doesn't exist.
  const isKnown = roleIn(store, workspaceId, account.id) && isOfHouse(store, workspaceId);
  const enabled = core.models.hears && isKnown === true;
  return {
    enabled,
    // Recordings from other computers come as a whole.
    realtime: { enabled: enabled && caller.isHere, max_duration_ms: LONGEST_DICTATION_MS },
    accepted_mime_types: enabled ? ["audio/webm"] : [],
    max_file_bytes: enabled ? MOST_BYTES : 0,
    max_duration_ms: enabled ? LONGEST_MS : 0,
  };
};

/** One that is written down, from its first sound until its text is there. */
interface Recording {
  readonly stop: AbortController;
  readonly dictation?: Dictation;
  /** Settles once nothing stands in the way, and gives what is called when all is charged. */
  readonly allowed: Promise<() => void>;
}

/** The recordings that are still open, by their streams. */
export type Recordings = Map<string, Recording>;

/** Sent while it is spoken. */
export const startSpeech: LastingCommand<"speech.start", Needs> = (call, args) => {
  const stop = new AbortController();
  const allowed = allowedTo(call, args, LONGEST_DICTATION_MS, stop.signal);
  const dictation = new Dictation(async (wave) => {
    await allowed;
    return writeDown(call, args, wave, stop.signal);
  });
  return draftFrom(call, args, { stop, dictation, allowed }, async () => {
    const said = await dictation.text();
    if (dictation.seconds < SHORTEST_SECONDS && !stop.signal.aborted)
      fail("validation", "speech_too_short", "There is hardly anything to hear");
    return said;
  });
};

export const finishSpeech: Command<"speech.finish", Needs> = ({ core }, args) => {
  core.recordings.get(text(args, "streamId"))?.dictation?.finish();
};

export const cancelSpeech: Command<"speech.cancel", Needs> = ({ core }, args) => {
  const recording = core.recordings.get(text(args, "streamId"));
  if (recording) giveUp(recording);
};

export function giveUp({ stop, dictation }: Recording): void {
  stop.abort();
  dictation?.finish();
}

/** Writes down a recording that is sent as a whole. From elsewhere, it comes as a file. */
export const transcribeFile: LastingCommand<"speech.transcribeFile", Needs> = async (
  call,
  args,
) => {
  const { core, caller, account } = call;
  const handle = caller.isHere ? null : optionalText(args, "fileHandle");
  if (handle === null)
    return transcribe(call, args, new Blob([Buffer.from(text(args, "data"), "base64")]));
  // It stays on the disk: many may wait for a server that takes its time.
  const onDisk = async (path: string) => transcribe(call, args, await openAsBlob(path));
  return core.arrivals.take(account.id, handle, onDisk);
};

async function transcribe(
  call: Call<Needs>,
  args: Parameters<typeof transcribeFile>[1],
  recording: Blob,
): Promise<{ readonly draft: SpokenDraft }> {
  if (recording.size > MOST_BYTES)
    fail("validation", "speech_audio_too_large", "The recording is too long");
  const stop = new AbortController();
  // What came as it was spoken, and was lost, comes once more as the same samples.
  const isSamples = args.mimeType === "audio/pcm";
  const audio = isSamples ? waveOf(recording) : new Blob([recording], { type: "audio/webm" });
  const allowed = allowedTo(call, args, LONGEST_MS, stop.signal);
  return draftFrom(call, args, { stop, allowed }, () => writeDown(call, args, audio, stop.signal));
}

type Asked = Parameters<typeof startSpeech>[1];

function allowedTo(
  { core, store, account }: Call<Needs>,
  args: Asked,
  longestMs: number,
  stopped: AbortSignal,
): Recording["allowed"] {
  if (!core.models.hears)
    fail("not_found", "speech_disabled", "Voice input needs a model server that hears");
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  if (!isOfHouse(store, workspaceId))
    fail("permission", "forbidden", "This service lends its models to other workspaces");
  // Nobody pays for words that have no message to join.
  findPlace(store, workspaceId, text(args, "convStreamId"), account.id);
  const most = costOf({ price: core.models.speechPrice }, mostUsageOfSpeech(longestMs / 1000));
  return core.reservations
    .take({ workspaceId, agentId: null, personId: account.id }, most, stopped)
    .then((reserved) =>
      typeof reserved === "string"
        ? fail("quota", "budget_exceeded", "The monthly credit limit is reached")
        : reserved,
    );
}

async function draftFrom(
  call: Call<Needs>,
  args: Asked,
  recording: Recording,
  listen: () => Promise<string>,
): Promise<{ readonly draft: SpokenDraft }> {
  const { core, store, account, caller } = call;
  const streamId = text(args, "streamId");
  const { signal } = recording.stop;
  core.recordings.set(streamId, recording);
  let said: string;
  let charged: (() => void) | undefined;
  try {
    charged = await recording.allowed;
    said = await listen();
  } catch (error) {
    if (signal.aborted) fail("validation", "speech_cancelled", "It was given up");
    failWith(error);
  } finally {
    charged?.();
    core.recordings.delete(streamId);
  }
  if (signal.aborted) fail("validation", "speech_cancelled", "It was given up");
  if (said === "") fail("validation", "speech_no_speech", "Nothing was heard");
  const place = findPlace(store, text(args, "workspaceId"), text(args, "convStreamId"), account.id);
  const own = caller.signIn ?? HERE;
  const draft = latestDraft(store, account.id, place.streamId, { own });
  return { draft: { ...draft, text: joined(draft?.text ?? "", said) } };
}

const codes: Readonly<Partial<Record<ModelTroubleKind, CoreErrorCode>>> = {
  rate_limited: "speech_rate_limited",
  model_resting: "speech_rate_limited",
  overloaded: "speech_rate_limited",
  request_too_large: "speech_audio_too_large",
};

function failWith(error: unknown): never {
  if (!(error instanceof ModelTrouble)) throw error;
  console.error("[Core] a recording could not be written down:", error.message);
  return fail("internal", codes[error.kind] ?? "speech_failed", error.message, true);
}

async function writeDown(
  { core, account }: Call<Needs>,
  args: Asked,
  audio: Blob,
  stopped: AbortSignal,
): Promise<string> {
  const workspaceId = text(args, "workspaceId");
  const conversationId = text(args, "convStreamId");
  const pace = audio.type === WAVE ? BYTES_PER_SECOND : COMPRESSED_BYTES_PER_SECOND;
  const written = await core.models.writeDown({
    audio,
    seconds: audio.size / pace,
    language: text(args, "language"),
    stopped,
  });
  const user = { workspaceId, agentId: null, personId: account.id, conversationId };
  noteUse(core, user, { id: SPEECH, price: written.price }, written.usage);
  return written.text;
}
