import { toFile } from "openai";
import { clientOf } from "./client.ts";
import type { ServerSettings } from "./settings.ts";
import { troubleFrom } from "./trouble.ts";

const MOST_ANSWER_BYTES = 1024 * 1024;
/** Where the composer's codes are not those that models know. */
const languages: Readonly<Record<string, string>> = { cmn: "zh", yue: "zh" };

export interface Recording {
  readonly audio: Uint8Array;
  readonly language: string;
  readonly stopped: AbortSignal;
}

export async function writeDown(
  server: ServerSettings,
  model: string,
  { audio, language, stopped }: Recording,
): Promise<string> {
  const { audio: speech } = clientOf(server, { bytes: MOST_ANSWER_BYTES });
  const recording = {
    model,
    file: await toFile(audio, "voice.webm", { type: "audio/webm" }),
    ...(language !== "auto" && { language: languages[language] ?? language }),
  };
  try {
    const { text } = await speech.transcriptions.create(recording, { signal: stopped });
    return text.trim();
  } catch (error) {
    throw troubleFrom(error, server);
  }
}
