// One composer's voice input. Speech goes to the core, as it is spoken or whole at the
// end, and comes back as the draft with what was said in it. A recording ends once: what
// arrives after that, from the microphone or from the core, changes nothing. What was said is
// kept until it is text, so that nobody has to say it again.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import type { SpeechCapabilities, SpokenDraft } from "@orvane/protocol/records/speech";
import type { BillingStatus } from "@orvane/protocol/records/workspace";
import { Signal } from "@orvane/protocol/signal";
import { creditsBlockReason } from "../../data/billing.ts";
import type { CoreTransport } from "../../data/transport.ts";
import { toUploadSource } from "../../data/upload-source.ts";
import { type AudioGraph, openAudioGraph } from "./audio-graph.ts";
import { LevelBars, noLevels } from "./level-bars.ts";
import { type SpeechProblem, speechProblemOf } from "./problems.ts";
import type { SpeechLanguage } from "./speech-language.ts";

/**
 * The ceiling for both transports. A lower limit in the capabilities wins over it.
 */
const LONGEST_MS = 60_000;
/** What a recorder may write after it was told to stop. */
const FILE_MARGIN_MS = 500;
const TICK_MS = 200;
/**
 * How long stop() waits for the last frame of a stream before it finishes without it.
 */
const LAST_FRAME_WITHIN_MS = 300;
const FILE_TYPE = "audio/webm";
/** The samples of a stream, one after the other. */
const SAMPLES_TYPE = "audio/pcm";
const RECORDER_OPTIONS = { mimeType: `${FILE_TYPE};codecs=opus`, audioBitsPerSecond: 64_000 };
/**
 * A file recording arrives in pieces of this length, so one that breaks off has something to send
 * again.
 */
const PIECE_MS = 250;

/**
 * Each change puts a new object in place of the old one, so subscribers can compare states by
 * identity.
 */
export interface RecorderState {
  readonly phase: "idle" | "starting" | "recording" | "finishing";
  readonly problem: SpeechProblem | null;
  /** What was said is still there, and can be sent once more. */
  readonly canTryAgain: boolean;
  readonly elapsedSec: number;
  /** Heights from 0 to 1. */
  readonly levels: readonly number[];
}

export interface RecorderSurroundings {
  readonly capabilities: SpeechCapabilities | undefined;
  readonly billing: BillingStatus | undefined;
  readonly language: SpeechLanguage;
  readonly onDraft: (draft: SpokenDraft) => void;
}

/**
 * #fail() spreads this first, so that the problem given after it replaces the null.
 */
const idle = { phase: "idle", problem: null, canTryAgain: false } as const;
/** These lie in the recording itself. */
const isLasting = (problem: SpeechProblem) => /^(?:short|large|empty)$/.test(problem);

/** "left": the composer went away, and nobody needs to be told. */
type CancelReason = "user" | "interrupted" | "left";
type Transport = "realtime" | "file";

/**
 * One recording, from the open microphone to its text. The flags at the end go from false to true
 * and never back; a retry works on a copy with fresh ones.
 */
interface VoiceCapture {
  readonly id: string;
  readonly transport: Transport;
  readonly language: SpeechLanguage;
  readonly graph: AudioGraph;
  readonly bars: LevelBars;
  readonly startedAt: number;
  /** All that was said. */
  readonly pieces: Blob[];
  fileRecorder?: MediaRecorder;
  /** The clock while it runs, then the wait for the last frame. */
  timer?: ReturnType<typeof setTimeout>;
  /** Set once it was stopped. */
  recordedMs?: number;
  /**
   * Set when the file goes to the core. From then on cancel() sends no report about it.
   */
  isHandedOver: boolean;
  /**
   * Microphone, clock and bars are let go, though the answer may still be awaited.
   */
  isReleased: boolean;
  /**
   * Frames and answers that come after this is set are dropped.
   */
  isDone: boolean;
}

interface Trouble {
  readonly stage: "record" | "validate" | "upload";
  readonly reason?: string;
}

/**
 * A file without a limit of its own may last 60,000 - 500 = 59,500 ms; with a limit of 120,000 the
 * result is 60,000. A stream has no margin taken off.
 */
export function longestRecordingMs({ realtime, ...file }: SpeechCapabilities): number {
  return realtime.enabled
    ? Math.min(LONGEST_MS, realtime.max_duration_ms ?? LONGEST_MS)
    : Math.min(LONGEST_MS, (file.max_duration_ms ?? LONGEST_MS) - FILE_MARGIN_MS);
}

function canRecordFiles({ accepted_mime_types: accepted }: SpeechCapabilities): boolean {
  return (
    accepted.includes(FILE_TYPE) &&
    typeof MediaRecorder !== "undefined" &&
    MediaRecorder.isTypeSupported(RECORDER_OPTIONS.mimeType)
  );
}

function isRefusal(error: unknown): boolean {
  return error instanceof DOMException && /^(?:NotAllowed|Security)Error$/.test(error.name);
}

function isMissing(error: unknown): boolean {
  return error instanceof DOMException && error.name === "NotFoundError";
}

/**
 * Both ways of finishing and #end() call this, so it must be harmless the second time.
 */
function release(capture: VoiceCapture): void {
  if (capture.isReleased) return;
  capture.isReleased = true;
  // The timer may be the interval of the clock. Timeouts and intervals share their ids, so this
  // ends either.
  clearTimeout(capture.timer);
  capture.bars.dispose();
  const { fileRecorder } = capture;
  // Without onstop the recorder can be stopped here and start neither an upload nor another
  // cancel. Its ondataavailable stays, so a last piece can still arrive in pieces.
  if (fileRecorder) fileRecorder.onstop = null;
  if (fileRecorder?.state === "recording") fileRecorder.stop();
  capture.graph.release();
}

/**
 * start() opens the microphone, #record() makes the capture, and stop() ends the speaking. A
 * stream gets its text as the answer to speech.start, which is sent at the beginning and answered
 * after speech.finish. A file is sent by #sendFile() once its recorder has stopped. Whatever
 * happens to a capture, it ends in #end(); what goes wrong before there is one ends in #fail().
 */
export class VoiceRecorder {
  state: RecorderState = { ...idle, elapsedSec: 0, levels: noLevels };
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;
  #active: VoiceCapture | undefined;
  /** The recording that failed last. */
  #unwritten: VoiceCapture | undefined;
  /** Rises with every start and cancel, so that a late microphone finds itself unwanted. */
  #generation = 0;

  readonly #core: CoreTransport;
  readonly #conversation: {
    readonly workspaceId: string;
    readonly convStreamId: ConvStreamId;
  };
  /** Whoever holds the recorder tells it what is so around it. */
  surroundings: () => RecorderSurroundings;

  constructor(
    core: CoreTransport,
    conversation: {
      readonly workspaceId: string;
      readonly convStreamId: ConvStreamId;
    },
    surroundings: () => RecorderSurroundings,
  ) {
    this.#core = core;
    this.#conversation = conversation;
    this.surroundings = surroundings;
  }

  #change(next: Partial<RecorderState>): void {
    this.state = { ...this.state, ...next };
    this.#news.fire();
  }

  dismissProblem(): void {
    this.#unwritten = undefined;
    this.#change({ problem: null, canTryAgain: false });
  }

  /** The core has, or is to get, words that were said here. */
  get holdsWords(): boolean {
    return this.state.phase === "finishing" || this.state.canTryAgain;
  }

  /** Sends the recording that failed once more. */
  tryAgain(): void {
    // Read before dismissProblem() is called, since that clears #unwritten.
    const lost = this.#unwritten;
    if (!lost || this.state.phase !== "idle") return;
    this.dismissProblem();
    const isNew = { id: crypto.randomUUID(), isHandedOver: false, isDone: false };
    // A capture that broke off before stop() has no recordedMs and gets 0; otherwise its own value
    // replaces the 0. The old object stays done, so a late answer to the first try is still
    // ignored. isReleased is carried over as true, which leaves #sendFile() nothing to release.
    const capture: VoiceCapture = { recordedMs: 0, ...lost, ...isNew };
    this.#active = capture;
    this.#change({ phase: "finishing" });
    // A stream that failed is also sent whole now, made up of the samples kept in its pieces.
    void this.#sendFile(capture);
  }

  async start(): Promise<void> {
    const { capabilities, billing, language } = this.surroundings();
    if (this.state.phase !== "idle" || !capabilities?.enabled) return;
    const transport = capabilities.realtime.enabled ? "realtime" : "file";
    // Only files need MediaRecorder. A stream takes its samples from the audio graph.
    if (transport === "file" && !canRecordFiles(capabilities)) {
      this.#report(transport, { stage: "record", reason: "recorder_error" });
      this.#fail("unsupported");
      return;
    }
    // Asked before the microphone is opened, so that a block is shown without it.
    const block = creditsBlockReason(billing);
    if (block) {
      this.#fail(block);
      return;
    }

    this.#generation += 1;
    const generation = this.#generation;
    this.dismissProblem();
    this.#change({ phase: "starting" });
    let graph: AudioGraph;
    try {
      graph = await openAudioGraph();
    } catch (error) {
      // cancel() has already set the phase to idle, and a new start may be under way. A late error
      // must not write over either.
      if (generation !== this.#generation) return;
      const reason = isRefusal(error) ? "permission_denied" : "recorder_error";
      this.#report(transport, { stage: "record", reason });
      this.#fail(isRefusal(error) ? "permission" : isMissing(error) ? "no_microphone" : "failed");
      return;
    }
    // After a cancel no capture holds this graph, so it has to be released here.
    if (generation === this.#generation)
      this.#record(graph, transport, language, longestRecordingMs(capabilities));
    else graph.release();
  }

  #record(
    graph: AudioGraph,
    transport: Transport,
    language: SpeechLanguage,
    longestMs: number,
  ): void {
    const bars = new LevelBars((levels) => this.#change({ levels }));
    const capture: VoiceCapture = {
      id: crypto.randomUUID(),
      transport,
      language,
      graph,
      bars,
      startedAt: performance.now(),
      pieces: [],
      isHandedOver: false,
      isReleased: false,
      isDone: false,
    };
    // Set before listening begins, because onLost and the clock reach the capture through #active.
    this.#active = capture;
    this.#change({ phase: "recording", elapsedSec: 0, levels: noLevels });
    graph.listen({
      onFrame: (bytes) => this.#takeFrame(capture, bytes),
      onLost: () => this.cancel("interrupted"),
    });
    // Each tick measures from startedAt, so late ticks don't add up. With a limit of 59,500 ms the
    // stop comes at the first tick at or after it.
    capture.timer = setInterval(() => {
      const elapsedMs = performance.now() - capture.startedAt;
      this.#change({ elapsedSec: Math.floor(elapsedMs / 1000) });
      if (elapsedMs >= longestMs) this.stop();
    }, TICK_MS);
    if (transport === "realtime") void this.#startStream(capture);
    else this.#startFile(capture, graph.microphone);
  }

  #takeFrame(capture: VoiceCapture, bytes: ArrayBuffer | null): void {
    if (capture.isDone) return;
    // Null instead of bytes marks the end of the samples, so the stream is finished now and not by
    // the timeout in stop().
    if (bytes === null) {
      capture.bars.push();
      this.#finishStream(capture);
      return;
    }
    capture.bars.add(new Int16Array(bytes));
    // For a file the frames only move the bars; its sound comes from MediaRecorder.
    if (capture.transport === "file") return;
    // Kept for tryAgain(). The Blob takes its own copy before the buffer is handed on.
    capture.pieces.push(new Blob([bytes]));
    this.#core.pushAudio(capture.id, bytes);
  }

  /**
   * Does nothing while the microphone is still opening, as there is no capture yet, and nothing
   * the second time, as recordedMs is set by then.
   */
  stop(): void {
    const capture = this.#active;
    if (!capture || capture.recordedMs !== undefined) return;
    // Must be set before the recorder stops: onstop reads it to tell a wanted stop from one that
    // came by itself.
    capture.recordedMs = performance.now() - capture.startedAt;
    clearTimeout(capture.timer);
    this.#change({ phase: "finishing" });
    if (capture.fileRecorder) {
      capture.fileRecorder.stop();
      return;
    }
    capture.graph.finish();
    // The last frame or this timeout finishes the stream, whichever comes first. #finishStream()
    // ignores the other.
    capture.timer = setTimeout(() => this.#finishStream(capture), LAST_FRAME_WITHIN_MS);
  }

  cancel(reason: CancelReason): void {
    // Raised even without a capture: a microphone that is still opening then finds its number
    // outdated, and start() releases it.
    this.#generation += 1;
    const capture = this.#active;
    if (!capture) {
      this.dismissProblem();
      this.#change({ phase: "idle" });
      return;
    }
    const why = reason === "left" ? {} : { why: reason };
    void this.#core.command("speech.cancel", { streamId: capture.id, ...why });
    // A file the core hasn't been given is unknown to it, so the report tells how far it came:
    // "record" before stop(), "upload" after it.
    if (capture.transport === "file" && !capture.isHandedOver && reason !== "left") {
      const stage = capture.recordedMs === undefined ? "record" : "upload";
      this.#report("file", { stage, ...(reason === "interrupted" && { reason }) }, capture);
    }
    // Interrupted speech keeps its pieces for another try. The other reasons pass null, and
    // nothing is kept.
    this.#end(capture, reason === "interrupted" ? "interrupted" : null);
  }

  #end(capture: VoiceCapture, problem: SpeechProblem | null): void {
    if (capture.isDone) return;
    capture.isDone = true;
    release(capture);
    // A capture that is no longer the active one must not change the state of its successor.
    if (this.#active !== capture) return;
    this.#active = undefined;
    // "failed" with some pieces can be tried again; "short" can't, and neither can a failure
    // before the first piece.
    const canTryAgain = problem !== null && !isLasting(problem) && capture.pieces.length > 0;
    this.#unwritten = canTryAgain ? capture : undefined;
    this.#change({ phase: "idle", problem, canTryAgain });
  }

  /** Nothing was recorded. */
  #fail(problem: SpeechProblem): void {
    this.#unwritten = undefined;
    this.#change({ ...idle, problem });
  }

  #takeAnswer(capture: VoiceCapture, answer: CoreResult): void {
    if (capture.isDone) return;
    // Read when the answer comes and not at the start, so the draft goes to whoever holds the
    // recorder by then.
    const { billing, onDraft } = this.surroundings();
    if (!answer.ok) {
      // Null ends the file without a word and without a retry. For a stream the same code goes
      // through speechProblemOf().
      const isSwitchedOff = capture.transport === "file" && answer.error.code === "speech_disabled";
      this.#end(capture, isSwitchedOff ? null : speechProblemOf(answer.error, billing));
      return;
    }
    // Ended before onDraft runs, so the recorder is idle again when the draft is taken over.
    this.#end(capture, null);
    const { draft } = (answer.data ?? {}) as { readonly draft?: SpokenDraft };
    if (draft) onDraft(draft);
  }

  // Speech that is sent while it is spoken

  /** The core answers when the stream has ended. */
  async #startStream(capture: VoiceCapture): Promise<void> {
    const { id: streamId, language } = capture;
    const params = { ...this.#conversation, streamId, language };
    this.#takeAnswer(capture, await this.#core.command("speech.start", params));
  }

  /**
   * Lets go of the microphone but leaves the capture active, since its text is still to come.
   */
  #finishStream(capture: VoiceCapture): void {
    if (capture.isReleased) return;
    release(capture);
    void this.#core.command("speech.finish", { streamId: capture.id });
  }

  // Speech that is sent whole

  #startFile(capture: VoiceCapture, microphone: MediaStream): void {
    try {
      const recorder = new MediaRecorder(microphone, RECORDER_OPTIONS);
      // Empty pieces are left out, so that a length above zero in #end() means there are bytes to
      // send.
      recorder.ondataavailable = ({ data }) => void (data.size > 0 && capture.pieces.push(data));
      recorder.onstop = () => {
        // It also stops by itself, when it fails or loses its microphone.
        if (capture.recordedMs === undefined) this.cancel("interrupted");
        else void this.#sendFile(capture);
      };
      recorder.start(PIECE_MS);
      // Stored only after start() has worked, so stop() and release() don't meet a recorder that
      // never began.
      capture.fileRecorder = recorder;
    } catch {
      this.#report("file", { stage: "record", reason: "recorder_error" }, capture);
      this.#end(capture, "failed");
    }
  }

  async #sendFile(capture: VoiceCapture): Promise<void> {
    release(capture);
    // A stream gets here only through tryAgain(), and its pieces are bare samples.
    const mimeType = capture.transport === "file" ? FILE_TYPE : SAMPLES_TYPE;
    const file = new File(capture.pieces, "voice.webm", { type: mimeType });
    const fail = (problem: SpeechProblem, trouble: Trouble) => {
      this.#report("file", trouble, capture);
      this.#end(capture, problem);
    };
    // While no limit is known, no size is too large.
    const largest = this.surroundings().capabilities?.max_file_bytes ?? Number.POSITIVE_INFINITY;
    if (file.size === 0) return fail("short", { stage: "validate", reason: "too_short" });
    if (file.size > largest) return fail("large", { stage: "validate", reason: "too_large" });
    // A rejection becomes undefined and ends as "failed" below, instead of leaving the phase at
    // "finishing".
    const source = await toUploadSource(file).catch(() => undefined);
    // It may have been cancelled while the file was being read, and must not be sent then.
    if (capture.isDone) return;
    if (!source?.data) return fail("failed", { stage: "upload", reason: "recorder_error" });
    capture.isHandedOver = true;
    const answer = await this.#core.command("speech.transcribeFile", {
      ...this.#conversation,
      streamId: capture.id,
      mimeType,
      data: source.data,
      durationMs: Math.round(capture.recordedMs ?? 0),
      language: capture.language,
    });
    this.#takeAnswer(capture, answer);
  }

  #report(transport: Transport, trouble: Trouble, capture?: VoiceCapture): void {
    const params = { ...this.#conversation, transport, ...trouble };
    if (!capture) {
      void this.#core.command("speech.report", params);
      return;
    }
    const { startedAt, recordedMs } = capture;
    // Stopped after 4,000 ms and reported 4,500 ms after the start, a capture gives durationMs
    // 4,000 and waitMs 500. Before a stop the duration is the time so far, and waitMs is left out.
    const sinceStart = performance.now() - startedAt;
    void this.#core.command("speech.report", {
      ...params,
      durationMs: Math.round(recordedMs ?? sinceStart),
      ...(recordedMs !== undefined && { waitMs: Math.round(sinceStart - recordedMs) }),
    });
  }
}
