// Crash reports leave this computer. They tell what broke and where in our code, and for whom
// by a number alone. Where people's own words begin in an error's text, it ends.

import type { Event } from "@sentry/core";

/**
 * The lines that name a place in code, below an empty one. The text that stands before them might
 * have a line that passes for one, such as "Meet at Paul's".
 */
export function placesIn(message: string, stack: string): string {
  const textAt = stack.indexOf(message);
  const lines = stack.slice(textAt < 0 ? 0 : textAt + message.length).split("\n");
  return ["", ...lines.filter((line) => /^\s+at .*:\d+:\d+\)?$/.test(line))].join("\n");
}

/**
 * The core works with all that people write, keep and call their files, and an error's text may
 * hold any of it. Its code is told in place of that text. What is kept by name may have functions
 * that go by these names.
 */
export function wordless(error: Error): Error {
  const { name, message, stack = "" } = error;
  const { code } = error as NodeJS.ErrnoException;
  return {
    name: /^\w+$/.test(name) ? name : "Error",
    message: typeof code === "string" && /^[A-Z][A-Z\d_]*$/.test(code) ? code : "",
    stack: stack.includes(message)
      ? placesIn(message, stack).replace(/^(\s+at ).* \((.*)\)$/gm, "$1$2")
      : "",
  };
}

/** Quotes and queries are where error texts carry names, addresses and contents. */
export function scrubCrashText(text: string, home: string): string {
  const end = text.search(/["?]/);
  return withoutHome(end < 0 ? text : `${text.slice(0, end)}…`, home);
}

/** Where somebody keeps the application is theirs to know. */
const withinApplication = (file: string) => file.replace(/^.*[\\/](?=versions[\\/])/, "");

function withoutHome(text: string, home: string): string {
  return home.length > 1 ? text.replaceAll(home, "~") : text;
}

export function scrubCrashEvent<Report extends Event>(event: Report, home: string): Report {
  delete event.request;
  delete event.server_name;
  // Where a record was thrown in place of an error, this holds the record.
  delete event.extra;
  const { id } = event.user ?? {};
  if (id === undefined) delete event.user;
  else event.user = { id };
  if (event.message) event.message = scrubCrashText(event.message, home);
  for (const exception of event.exception?.values ?? []) {
    if (exception.value) exception.value = scrubCrashText(exception.value, home);
    for (const frame of exception.stacktrace?.frames ?? []) {
      if (frame.filename) frame.filename = withoutHome(withinApplication(frame.filename), home);
      delete frame.abs_path;
      // Lines of code are ours, values of variables are people's.
      delete frame.vars;
    }
  }
  return event;
}
