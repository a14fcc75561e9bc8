import OpenAI from "openai";
import { type AnswerLimits, limitedFetch } from "./limited-fetch.ts";
import type { ServerSettings } from "./settings.ts";

/** Speaks with that server alone, whatever the environment says. */
export function clientOf({ url, key }: ServerSettings, limits: AnswerLimits): OpenAI {
  return new OpenAI({
    baseURL: url,
    apiKey: key ?? "none",
    organization: null,
    project: null,
    logLevel: "off",
    // Whoever waits is told of each attempt.
    maxRetries: 0,
    fetch: limitedFetch(limits),
  });
}
