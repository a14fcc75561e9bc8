// Crash reports leave this computer. They tell what broke and where in our code, and for whom
// by a number alone. Where people's own words begin in an error's text, it ends.

import type { Event } from "@sentry/core";

/** Quotes and queries are where error texts carry names, addresses and contents. */
export function scrubCrashText(text: string, home: string): string {
  const end = text.search(/["?]/);
  return withoutHome(end < 0 ? text : `${text.slice(0, end)}…`, home);
}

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
      if (frame.filename) frame.filename = withoutHome(frame.filename, home);
      if (frame.abs_path) frame.abs_path = withoutHome(frame.abs_path, home);
      // Lines of code are ours, values of variables are people's.
      delete frame.vars;
    }
  }
  return event;
}
