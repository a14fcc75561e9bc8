import OpenAI from "openai";
import type { ServerSettings } from "./settings.ts";
import { ModelTrouble, type ModelTroubleKind } from "./talk.ts";

/** What goes wrong is shown and logged, and some servers repeat the key that they refuse. */
export function troubleFrom(error: unknown, { key }: ServerSettings): unknown {
  for (let cause = error; cause instanceof Error; cause = cause.cause)
    if (cause instanceof ModelTrouble) return cause;
  if (!(error instanceof OpenAI.APIError)) return error;
  const { status, message } = error;
  const words = (key ? message.replaceAll(key, "…") : message).slice(0, 1000);
  const isTooLong = status === 413 || /context|too long|maximum.*tokens/i.test(words);
  const kinds: Readonly<Record<number, ModelTroubleKind>> = {
    401: "refused_key",
    403: "refused_key",
    404: "unknown_model",
    429: "busy",
    503: "busy",
  };
  const kind = kinds[status ?? 0] ?? (isTooLong ? "too_long" : undefined);
  return new ModelTrouble(kind ?? (status === undefined ? "unreachable" : "broken"), words);
}
