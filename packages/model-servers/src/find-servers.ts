// Model programs on this computer answer on ports of their own, and are asked only for
// their list of models.

import { parseLimited } from "@orvane/protocol/limited-json";
import { countOf, type Fields, fieldsOf } from "./fields.ts";
import { usualFirst } from "./known-services.ts";
import { limitedFetch } from "./limited-fetch.ts";
import type { ServerSettings, ServerTrouble } from "./settings.ts";

const usualPorts = [11434, 1234, 8080, 8000, 1337];
const LOCAL_MS = 3000;
const DISTANT_MS = 10_000;
const MOST_LIST_BYTES = 4 * 1024 * 1024;
const MOST_MODELS = 500;

interface ListedModel {
  readonly name: string;
  readonly thinks: boolean | undefined;
  /** The model's memory in tokens, where it is told. */
  readonly memory: number | null;
}

export interface ServerModels {
  readonly models: readonly ListedModel[];
  /** The model that turns speech into text, where there is one. */
  readonly listener: string | undefined;
}

export function localServers(ports = usualPorts): ServerSettings[] {
  return ports.map((port) => ({ url: `http://127.0.0.1:${port}/v1`, key: null, name: "local" }));
}

/** Any other letter was never part of a key, and can't be sent. */
const isKey = /^[\x21-\x7e]+$/;

/** The kind of its trouble for a server that does not answer, or is none. */
export async function listModels(
  { url, key }: ServerSettings,
  isLocal: boolean,
): Promise<ServerModels | ServerTrouble["kind"]> {
  if (key !== null && !isKey.test(key)) return "refused_key";
  // Everybody waits for the whole list: a server that keeps sending is no better than a silent one.
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), isLocal ? LOCAL_MS : DISTANT_MS);
  try {
    const answer = await limitedFetch({ bytes: MOST_LIST_BYTES })(`${url}/models`, {
      headers: key === null ? {} : { authorization: `Bearer ${key}` },
      signal: patience.signal,
    });
    if (answer.status === 401 || answer.status === 403) return "refused_key";
    if (!answer.ok) return "empty";
    const { data } = fieldsOf(parseLimited(await answer.text()));
    if (!Array.isArray(data)) return "empty";
    const listed = data.slice(0, MOST_MODELS).map(fieldsOf);
    const names = listed.map(({ id }) => String(id ?? ""));
    return {
      models: usualFirst(url, listed.flatMap(listedModel)),
      listener: names.find((name) => writes.test(name)),
    };
  } catch (error) {
    return error instanceof SyntaxError ? "empty" : "unreachable";
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Asks a server that somebody is about to lend, and gives where it answers: an address that names
 * the computer alone most often means the usual place there.
 */
export async function tryServer(
  server: ServerSettings,
): Promise<ServerSettings | ServerTrouble["kind"]> {
  if (new URL(server.url).pathname === "/") {
    const found = await tryServer({ ...server, url: `${server.url}/v1` });
    if (found !== "empty") return found;
  }
  const answer = await listModels(server, false);
  if (typeof answer === "string") return answer;
  if (answer.models.length === 0 && !answer.listener) return "empty";
  return (await isKeyRefused(server)) ? "refused_key" : server;
}

/**
 * Some list their models for everybody, and want the key only with a question. There is no such
 * model as this question is for, so that it costs nothing.
 */
async function isKeyRefused({ url, key }: ServerSettings): Promise<boolean> {
  if (key === null) return false;
  const question = { model: "none", messages: [{ role: "user", content: "Hi" }], max_tokens: 1 };
  try {
    const ask = limitedFetch({ bytes: MOST_LIST_BYTES }, DISTANT_MS);
    const answer = await ask(`${url}/chat/completions`, {
      method: "POST",
      headers: { authorization: `Bearer ${key}`, "content-type": "application/json" },
      body: JSON.stringify(question),
    });
    await answer.body?.cancel();
    return answer.status === 401;
  } catch {
    // It has listed its models, and may be slow to load one.
    return false;
  }
}

const writes = /whisper|transcri|speech-to-text|parakeet/i;
/** Models that turn words into numbers or pictures, or speech into words, hold no conversation. */
const isOther =
  /embed|whisper|transcri|speech|parakeet|tts|rerank|moderation|dall-e|diffusion|-image|imagen|sora-|veo-|realtime|babbage|davinci/i;

function listedModel(entry: Fields): ListedModel[] {
  const { id, supported_parameters: parameters } = entry;
  if (typeof id !== "string" || id === "" || id.length > 200 || isOther.test(id)) return [];
  const thinks = Array.isArray(parameters) ? parameters.includes("reasoning") : undefined;
  return [{ name: id, thinks, memory: memoryOf(entry) }];
}

/** Servers have many names for it. */
const memoryNames = [
  "loaded_context_length",
  "context_length",
  "max_model_len",
  "context_window",
  "max_context_length",
  "n_ctx",
];

function memoryOf(entry: Fields): number | null {
  const places = [entry, fieldsOf(entry.meta)];
  const counts = places.flatMap((place) => memoryNames.map((name) => countOf(place[name])));
  return counts.find((count) => count > 0) ?? null;
}
