// What a service answers and tells, as far as it can be understood. Nothing of it is kept or
// shown that didn't pass here, and neither is what an earlier release has kept.

import type { CoreError } from "@orvane/protocol/core-protocol";
import { parseLimited } from "@orvane/protocol/limited-json";
import { readAnswer, readError } from "@orvane/protocol/reading";
import { optionalText, record } from "../input.ts";
import { findRoute } from "../routes/find-route.ts";
import { SUCCESS } from "./known-answers.ts";

/** Fails where an answer makes no sense. */
export function readSaid(name: string, argsText: string, said: string): string {
  const answer = record(parseLimited(said));
  const { rev, data: told = {} } = answer;
  const failure = { message: "", retryable: false, ...record(answer.error) };
  const error = answer.ok === false ? readError(failure) : undefined;
  if (error) return JSON.stringify({ ok: false, error: withServiceTrouble(error) });
  // The shell has a reader of its own, which always finds one.
  const data =
    name === "workspace.getShell" ? record(told) : readAnswer(nameOf(name, argsText), told);
  if (answer.ok !== true || data === undefined || !Number.isSafeInteger(rev))
    throw new TypeError(`This is no answer to ${name}`);
  return data === told && SUCCESS.test(said) ? said : JSON.stringify({ ok: true, rev, data });
}

/** Routes have names of their own. */
function nameOf(name: string, argsText: string): string {
  if (name !== "api.request") return name;
  const args = record(JSON.parse(argsText));
  return findRoute(args, optionalText(args, "method") ?? "GET")?.route.name ?? name;
}

/** It isn't this computer's disk that is full, and only whoever runs the service can help. */
export const SERVICE_FULL = "service_full";
const withServiceTrouble = (error: CoreError): CoreError =>
  error.code === "disk_full" ? { ...error, code: SERVICE_FULL } : error;

/** An older service lacks the question, and not the conversation that it is about. */
export const isGone = ({ category, code }: CoreError) =>
  category === "not_found" && code !== "unknown_operation";
