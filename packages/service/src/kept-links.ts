// Everybody at a computer can read with which links its programs are started. So the browser keeps
// the code of the link that somebody opened, and the application is only told its name there.

import type { IncomingMessage, ServerResponse } from "node:http";
import { isLedHere } from "@orvane/local-core/browser-pages/page-server";
import { hashOf } from "@orvane/local-core/sign-in/entry-codes";

const PREFIX = "browser-";
/** Some have to install the application first. */
const LIFE_SECONDS = 60 * 60;

/** Gives the name. */
export function keepLink(response: ServerResponse, code: string, origin: string): string {
  const name = PREFIX + hashOf(code).slice(0, 16);
  const secure = origin.startsWith("https:") ? "; Secure" : "";
  const limits = `Path=/app/sign-in; Max-Age=${LIFE_SECONDS}; HttpOnly; SameSite=Lax${secure}`;
  response.setHeader("Set-Cookie", `${name}=${code}; ${limits}`);
  return name;
}

/**
 * Somebody gives a code, or the name of one. Empty where their browser doesn't keep it, or where
 * another site's page led it here: the way on from here may end at that one's port.
 */
export function codeFrom(request: IncomingMessage, given: string): string {
  if (!given.startsWith(PREFIX)) return given;
  if (isLedHere(request)) return "";
  return new RegExp(`(?:^|; )${given}=([\\w-]+)`).exec(request.headers.cookie ?? "")?.[1] ?? "";
}
