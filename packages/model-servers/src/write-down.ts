import { toFile } from "openai";
import { clientOf } from "./client.ts";
import type { ServerSettings } from "./settings.ts";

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
  const { text } = await clientOf(server, { bytes: MOST_ANSWER_BYTES }).audio.transcriptions.create(
    {
      model,
      file: await toFile(audio, "voice.webm", { type: "audio/webm" }),
      ...(language !== "auto" && { language: languages[language] ?? language }),
    },
    { signal: stopped },
  );
  return text.trim();
}
