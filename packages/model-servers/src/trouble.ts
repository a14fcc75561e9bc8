// What went wrong with a server, in words that can be shown: they hold no key.

import OpenAI from "openai";
import type { ServerSettings } from "./settings.ts";
import { ModelTrouble, type ModelTroubleKind } from "./talk.ts";

const WORDS_LENGTH = 1000;

const kinds: Readonly<Record<number, ModelTroubleKind>> = {
  401: "refused_key",
  403: "refused_key",
  404: "unknown_model",
  429: "busy",
  503: "overloaded",
  529: "overloaded",
};

const messages: Readonly<Partial<Record<ModelTroubleKind, string>>> = {
  refused_key: "The server does not accept its key",
  unknown_model: "The server does not have this model",
  busy: "The server has too much to do",
  overloaded: "The server has too much to do",
  too_long: "The server says that this is too long",
};

/** Errors that are not the server's come back as they are. */
export function serverTrouble(error: unknown, { name, key }: ServerSettings): unknown {
  for (let cause = error; cause instanceof Error; cause = cause.cause)
    if (cause instanceof ModelTrouble) return cause;
  if (error instanceof OpenAI.APIConnectionError)
    return new ModelTrouble("unreachable", `The server "${name}" does not answer`);
  if (isLostConnection(error))
    return new ModelTrouble("broken", `The server "${name}" broke off in the middle of its answer`);
  if (!(error instanceof OpenAI.APIError)) return error;
  const told = key === null ? error.message : error.message.replaceAll(key, "…");
  const words = told.slice(0, WORDS_LENGTH);
  // A list of tools that is too long isn't mended by telling less.
  const isTooLong =
    !/'tools\b/.test(words) &&
    (error.status === 413 ||
      /context.{0,20}(?:length|size|window)|too long|maximum.*tokens/i.test(words));
  const known = isUsedUp(error) ? undefined : kinds[error.status ?? 0];
  const kind = isTooLong ? "too_long" : (known ?? "broken");
  return new ModelTrouble(kind, messages[kind] ?? "The server reports a failure", words);
}

/** Servers tell it with the code of a passing rush, and no wait brings the money back. */
const isUsedUp = ({ code, type }: { readonly code?: unknown; readonly type?: unknown }): boolean =>
  [code, type].includes("insufficient_quota");

/** The network tells it like this once an answer has begun. */
function isLostConnection(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { code } = error as NodeJS.ErrnoException;
  const isSo =
    /^(?:UND_ERR_|ECONN|EPIPE|ETIMEDOUT)/.test(code ?? "") || error.message === "terminated";
  return isSo || isLostConnection(error.cause);
}

const MOST_ATTEMPTS = 3;
const LONGEST_PAUSE_MS = 60_000;

/**
 * How long to wait before the server is asked once more; undefined where that is no use. Over
 * a line that broke, only what is harmless goes twice: the server may have done it.
 */
export function pauseBeforeRetry(
  error: unknown,
  attempt: number,
  repetition: "harmless" | "costly" = "costly",
): number | undefined {
  if (attempt >= MOST_ATTEMPTS) return undefined;
  const isBroken = error instanceof OpenAI.APIConnectionError || isLostConnection(error);
  if (isBroken && repetition === "harmless") return pauseAfter(attempt);
  if (!(error instanceof OpenAI.APIError) || isUsedUp(error)) return undefined;
  const { status = 0, headers } = error;
  const isPassing = status === 408 || status === 429 || status >= 500;
  if (!isPassing) return undefined;
  const wanted = Number(headers?.get("retry-after") ?? Number.NaN) * 1000;
  if (wanted > LONGEST_PAUSE_MS) return undefined;
  return wanted >= 0 ? wanted : pauseAfter(attempt);
}

const pauseAfter = (attempt: number) => 1000 * 2 ** (attempt - 1);
