// Whoever comes back in the morning, or after a service was away, has most of its answers
// still. The application names the one that it has, and the service says no more than that
// it holds, where it would say the same again. Sides that know nothing of it send it all.

import { createHash } from "node:crypto";

/** The beginning of an answer, with the revision at which it was read. */
export const SUCCESS = /^\{"ok":true,"rev":(\d+)/;
const UNCHANGED = ',"unchanged":true}';
/** Shorter ones are as well sent. */
const SHORT = 2000;

function printOf(answer: string): string | undefined {
  const [beginning] = SUCCESS.exec(answer) ?? [];
  return beginning === undefined || answer.length < SHORT
    ? undefined
    : createHash("sha256").update(answer.slice(beginning.length)).digest("base64url");
}

/** The context of a question to a service, by somebody who has this answer. */
export function withKnown(context: string, answer: string | undefined): string {
  const known = answer && printOf(answer);
  return known ? JSON.stringify({ ...JSON.parse(context), known }) : context;
}

/** Makes the service's answer short where the asker already has the same. */
export function unlessKnown(context: string, answer: string): string {
  const { known } = JSON.parse(context) as { readonly known?: unknown };
  const [beginning] = SUCCESS.exec(answer) ?? [];
  return typeof known === "string" && known === printOf(answer) ? beginning + UNCHANGED : answer;
}

/** What the application makes of it. */
export function withKnownAnswer(told: string, answer: string | undefined): string {
  const [beginning = ""] = SUCCESS.exec(told) ?? [];
  return answer && told === beginning + UNCHANGED ? answer.replace(SUCCESS, beginning) : told;
}
