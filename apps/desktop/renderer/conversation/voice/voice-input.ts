// Voice input as the composer sees it. How loud and how long is not part of it: that
// changes twenty times a second, and only the recording bar is drawn for it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { SpokenDraft } from "@orvane/protocol/records/speech";
import { useEffect, useMemo, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useCoreEvents } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useObjection } from "../../data/objection.ts";
import { onePerTransport } from "../../data/transport.ts";
import { useBillingStatus } from "../../data/workspace.ts";
import { contentOf } from "../composer/draft-content.ts";
import { draftsOf } from "../composer/drafts.ts";
import type { SpeechProblem } from "./problems.ts";
import { longestRecordingMs, type RecorderState, VoiceRecorder } from "./recorder.ts";
import { useSpeechCapabilities } from "./speech-capabilities.ts";
import { type SpeechLanguage, useSpeechLanguage } from "./speech-language.ts";

/**
 * Outside the hook, so that each render passes the same array.
 */
const navigationTopic = ["navigation"] as const;

/** Recorders that still hold words, though their composers have gone. */
const leftRecordersOf = onePerTransport(() => new Map<ConvStreamId, VoiceRecorder>());

interface VoiceInputOptions {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly onDraft: (draft: SpokenDraft) => void;
}

export interface VoiceInput {
  readonly recorder: VoiceRecorder;
  readonly isAvailable: boolean;
  readonly phase: RecorderState["phase"];
  /** The composer is a recording bar from the first word to the last result. */
  readonly isRecording: boolean;
  readonly problem: SpeechProblem | null;
  readonly canTryAgain: boolean;
  readonly maxDurationSec: number;
  readonly language: SpeechLanguage;
  readonly setLanguage: (language: SpeechLanguage) => void;
}

/**
 * Ties a recorder to the composer of one conversation. When the composer goes, a recorder with
 * words on the way is put aside, and the next composer for that conversation takes it up again.
 */
export function useVoiceInput({
  workspaceId,
  convStreamId,
  onDraft,
}: VoiceInputOptions): VoiceInput {
  const core = useWriterTransport();
  const capabilities = useSpeechCapabilities(workspaceId);
  const isAvailable = capabilities?.enabled ?? false;
  const billing = useBillingStatus(workspaceId, isAvailable);
  const [language, storeLanguage] = useSpeechLanguage();

  const surroundings = useLatest(() => ({ capabilities, billing, language, onDraft }));
  const left = leftRecordersOf(core);
  // Only looks into the map. Taking the recorder out is left to the effect, since a render may be
  // thrown away or repeated.
  const recorder = useMemo(
    () =>
      left.get(convStreamId) ??
      new VoiceRecorder(core, { workspaceId, convStreamId }, surroundings),
    [core, left, workspaceId, convStreamId, surroundings],
  );
  useEffect(() => {
    left.delete(convStreamId);
    // A recorder that was put aside still has the surroundings of its old composer, so it gets the
    // live ones back.
    recorder.surroundings = surroundings;
    return () => {
      // Words are held while finishing or when a retry is possible. A composer that goes during
      // "starting" or "recording" cancels, which also frees the microphone.
      if (!recorder.holdsWords) {
        recorder.cancel("left");
        return;
      }
      // With no composer to take it, the text is written into the stored draft of the conversation
      // and flushed.
      const onDraft = ({ text, entities = [], quote = null, reply_to = null }: SpokenDraft) => {
        left.delete(convStreamId);
        const drafts = draftsOf(core);
        const content = contentOf({ text, entities, quote, reply_to });
        drafts.write({ workspaceId, convStreamId }, content);
        void drafts.flush(convStreamId);
      };
      // The last values are kept as they were, because no render will renew them. Only onDraft is
      // replaced.
      const last = surroundings();
      recorder.surroundings = () => ({ ...last, onDraft });
      // Stays here until a draft arrives or a composer for this conversation is mounted, so a
      // failed recording can still be tried again there.
      left.set(convStreamId, recorder);
    };
  }, [core, left, recorder, workspaceId, convStreamId, surroundings]);
  // Each of these snapshots is a plain value. The state object changes with every level, but the
  // composer is drawn again only when one of the values differs.
  const phase = useSyncExternalStore(recorder.subscribe, () => recorder.state.phase);
  const problem = useSyncExternalStore(recorder.subscribe, () => recorder.state.problem);

  const canTryAgain = useSyncExternalStore(recorder.subscribe, () => recorder.state.canTryAgain);
  useObjection(phase !== "idle" || canTryAgain);
  useCoreEvents(navigationTopic, ({ kind, payload }) => {
    if (kind !== "navigate_to") return;
    // Without a conversation in the payload, next is this one, and the recording goes on. For
    // another one, stop() sets "finishing" and holdsWords becomes true, so the cleanup above keeps
    // the words instead of cancelling.
    const { convStreamId: next = convStreamId } = payload;
    // Whoever follows a notice or a link hasn't taken back what they were saying.
    if (next !== convStreamId) recorder.stop();
  });

  // Checked against the recorder and not the rendered phase, which may be older.
  const setLanguage = (chosen: SpeechLanguage) => {
    if (recorder.state.phase === "idle") storeLanguage(chosen);
  };
  // A file limit of 59,500 ms is rounded to 60 seconds. Until the capabilities are known, 60 is
  // assumed.
  const longestSec = capabilities ? Math.round(longestRecordingMs(capabilities) / 1000) : 60;
  return {
    recorder,
    isAvailable,
    phase,
    isRecording: phase === "recording" || phase === "finishing",
    problem,
    canTryAgain,
    maxDurationSec: Math.max(10, longestSec),
    language,
    setLanguage,
  };
}
