// The time zone of this computer may be given to its programs as a file, which neither Node
// nor the browser can name: both would then reckon with UTC.

import { realpathSync } from "node:fs";
import { isAbsolute } from "node:path";
import { isValidTimeZone } from "@orvane/protocol/time-zones";

/** Names the zone for this process, and for all that it starts. */
export function nameTimeZone(): void {
  const file = process.env.TZ?.replace(/^:/, "") ?? "";
  if (!isAbsolute(file)) return;
  const [, name = ""] = /\/zoneinfo\/(?:posix\/|right\/)?(.+)$/.exec(leadsTo(file)) ?? [];
  if (isValidTimeZone(name)) process.env.TZ = name;
  // The computer's own zone is found without being told, even where its file is a copy.
  else delete process.env.TZ;
}

function leadsTo(file: string): string {
  try {
    return realpathSync(file);
  } catch {
    return file;
  }
}
