import { setTimeout as pause } from "node:timers/promises";
import { clientOf } from "./client.ts";
import { countOf, fieldsOf } from "./fields.ts";
import { believed, usageOfSpeech } from "./judged-usage.ts";
import type { ServerSettings } from "./settings.ts";
import { ModelTrouble, type Usage } from "./talk.ts";
import { pauseBeforeRetry, serverTrouble } from "./trouble.ts";

const MOST_ANSWER_BYTES = 1024 * 1024;
/** Where the composer's codes are not those that models know. */
const languages: Readonly<Record<string, string>> = { cmn: "zh", yue: "zh" };

export interface Recording {
  /** Of the type "audio/webm" or "audio/wav". */
  readonly audio: Blob;
  /** How long it is, as well as that is known. */
  readonly seconds: number;
  readonly language: string;
  readonly stopped: AbortSignal;
}

/**
 * Nobody says it all again because a server stumbled. One that is stopped while a server works on
 * it has no text, and was paid for.
 */
export async function writeDown(
  server: ServerSettings,
  model: string,
  { audio, seconds: length, language, stopped }: Recording,
): Promise<{ readonly text: string; readonly usage: Usage }> {
  const { audio: speech } = clientOf(server, { bytes: MOST_ANSWER_BYTES });
  const recording = {
    model,
    file: new File([audio], `voice.${audio.type.replace("audio/", "")}`, { type: audio.type }),
    ...(language !== "auto" && { language: languages[language] ?? language }),
  };
  for (let attempt = 1; ; attempt += 1) {
    stopped.throwIfAborted();
    try {
      const { text, usage: said } = await speech.transcriptions.create(recording, {
        signal: stopped,
      });
      if (typeof text !== "string")
        throw new ModelTrouble("model_failed", "The answer holds no text");
      const { input_tokens: input, output_tokens: output, seconds } = fieldsOf(said);
      const counted = { input: countOf(input), output: countOf(output) };
      // Some count the seconds instead, or nothing.
      const isJudged = counted.input === 0;
      const told = Number(seconds) > 0 ? Number(seconds) : undefined;
      const usage = isJudged ? usageOfSpeech(text, told) : counted;
      return { text: text.trim(), usage: believed(usage, usageOfSpeech(text, length)) };
    } catch (error) {
      if (stopped.aborted) return { text: "", usage: usageOfSpeech("", length) };
      const wait = pauseBeforeRetry(error, attempt, "harmless");
      if (wait === undefined) throw serverTrouble(error, server);
      await pause(wait, undefined, { signal: stopped }).catch(() => undefined);
    }
  }
}
