import { randomUUID } from "node:crypto";
import type { CallerContext } from "@orvane/protocol/core-protocol";
import type { CoreHost } from "../core/core-host.ts";

/** The shell's own question. Undefined when the core can't answer. */
export async function askCore<Data>(
  core: Pick<CoreHost, "query">,
  name: string,
): Promise<Data | undefined> {
  try {
    const result = await core.query(ownContext(), name);
    return result.ok ? (result.data as Data) : undefined;
  } catch (error) {
    console.error(`[Main] ${name} failed:`, error);
    return undefined;
  }
}

/** The shell's own order. Undefined when the core didn't carry it out, which the log tells. */
export async function orderCore<Data>(
  core: Pick<CoreHost, "command">,
  name: string,
  params: object,
): Promise<Data | undefined> {
  try {
    const result = await core.command(ownContext(), name, params);
    if (result.ok) return result.data as Data;
    console.error(`[Main] ${name} failed:`, result.error.message);
  } catch (error) {
    console.error(`[Main] ${name} failed:`, error);
  }
  return undefined;
}

function ownContext(): CallerContext {
  return { windowId: "main", traceId: randomUUID() };
}
