// What went wrong with a server, in words that can be shown: they hold no key.

import { type ModelTroubleKind, remedyFor } from "@orvane/protocol/answer-troubles";
import OpenAI from "openai";
import type { ServerSettings } from "./settings.ts";
import { ModelTrouble } from "./talk.ts";

const WORDS_LENGTH = 1000;

const kinds: Readonly<Record<number, ModelTroubleKind>> = {
  401: "model_key_refused",
  402: "model_used_up",
  403: "model_key_refused",
  404: "model_missing",
  408: "model_failed",
  503: "overloaded",
  529: "overloaded",
};

/** Errors that are not the server's come back as they are. */
export function serverTrouble(error: unknown, { name, key }: ServerSettings): unknown {
  for (let cause = error; cause instanceof Error; cause = cause.cause)
    if (cause instanceof ModelTrouble) return cause;
  const kind = kindOf(error);
  if (!(error instanceof Error) || !kind) return error;
  const told = key === null ? error.message : error.message.replaceAll(key, "…");
  const hasWords = !isConnection(error) && !error.message.endsWith("(no body)");
  const words = hasWords ? told.slice(0, WORDS_LENGTH) : null;
  return new ModelTrouble(kind, `The server "${name}" did not answer: ${kind}`, words);
}

function kindOf(error: unknown): ModelTroubleKind | undefined {
  if (error instanceof OpenAI.APIConnectionError) return "model_unreachable";
  if (isLostConnection(error)) return "model_failed";
  if (!(error instanceof OpenAI.APIError)) return undefined;
  const { message, status = 500 } = error;
  if (isUsedUp(error)) return "model_used_up";
  // "Too many tokens a minute" counts all questions. One alone may be more than a plan has for a minute.
  const isTooMuch = /request too large/i.test(message);
  if (status === 429 && !isTooMuch) return restsForLong(error) ? "model_resting" : "rate_limited";
  // A list of tools that is too long isn't mended by telling less.
  const isTooLong =
    !/'tools\b/.test(message) &&
    (status === 413 ||
      isTooMuch ||
      /context.{0,20}(?:length|size|window)|too long|maximum.*tokens/i.test(message));
  if (isTooLong) return "request_too_large";
  return kinds[status] ?? (status < 500 ? "model_refused" : "model_failed");
}

const isConnection = (error: unknown) =>
  error instanceof OpenAI.APIConnectionError || isLostConnection(error);

/** Servers tell it with the code of a passing rush, and no wait brings the money back. */
const isUsedUp = ({ code, type }: { readonly code?: unknown; readonly type?: unknown }): boolean =>
  [code, type].includes("insufficient_quota");

/** Free plans have so much for an hour, or a day. Some servers tell that in words alone. */
const restsForLong = ({ headers, message }: { headers?: Headers | undefined; message: string }) =>
  Number(headers?.get("retry-after")) * 1000 > LONGEST_PAUSE_MS ||
  /\b(?:day|hour|\d+h(?:\d|\b))/i.test(message);

/** The network tells it like this once an answer has begun. */
function isLostConnection(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { code } = error as NodeJS.ErrnoException;
  const isSo =
    /^(?:UND_ERR_|ECONN|EPIPE|ETIMEDOUT)/.test(code ?? "") || error.message === "terminated";
  return isSo || isLostConnection(error.cause);
}

/** The server has heard nothing of what it was asked. */
function isUnheard(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { code } = error as NodeJS.ErrnoException;
  const isSo = /^(?:ECONNREFUSED|ENOTFOUND|EAI_AGAIN|E(?:NET|HOST)UNREACH|ENETDOWN)$/;
  return isSo.test(code ?? "") || isUnheard(error.cause);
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
  const kind = kindOf(error);
  if (attempt >= MOST_ATTEMPTS || !kind || remedyFor(kind) !== "time") return undefined;
  const { status, headers } = error instanceof OpenAI.APIError ? error : {};
  if (status === undefined && repetition === "costly" && !isUnheard(error)) return undefined;
  const wanted = Number(headers?.get("retry-after") ?? Number.NaN) * 1000;
  if (wanted > LONGEST_PAUSE_MS) return undefined;
  return wanted >= 0 ? wanted : pauseAfter(attempt);
}

const pauseAfter = (attempt: number) => 1000 * 2 ** (attempt - 1);
