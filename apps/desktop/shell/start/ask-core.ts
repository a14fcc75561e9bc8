import { randomUUID } from "node:crypto";
import type { CoreHost } from "../core/core-host.ts";

/** The shell's own question. Undefined when the core can't answer. */
export async function askCore<Data>(
  core: Pick<CoreHost, "query">,
  name: string,
): Promise<Data | undefined> {
  try {
    const result = await core.query({ windowId: "main", traceId: randomUUID() }, name);
    return result.ok ? (result.data as Data) : undefined;
  } catch (error) {
    console.error(`[Main] ${name} failed:`, error);
    return undefined;
  }
}
