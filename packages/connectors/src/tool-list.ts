// The tools of a server, as far as they make sense. Each has a print of what the
// server said about it: a yes holds for that print, and for no other tool that takes
// over its name.

import { createHash } from "node:crypto";
import { isRecord, type RawRecord } from "@orvane/protocol/raw-record";
import { harmlessText } from "./plain-text.ts";

const MOST_TOOLS = 200;
const LONGEST_DESCRIPTION = 2000;
const LARGEST_SCHEMA = 32 * 1024;
/** Of all tools together: each question to a teammate looks through them. */
const MOST_CHARACTERS = 512 * 1024;

export interface RemoteTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: Readonly<Record<string, unknown>>;
  readonly print: string;
  /** Whether it changes nothing, as far as its server says so. */
  readonly isReading?: boolean;
  /** Whether its server says that it may be repeated: twice comes to the same as once. */
  readonly isRepeatable?: true;
}

/** What a server listed, nothing of which has been checked. */
export interface ListedTool {
  readonly name: string;
  readonly description?: string | undefined;
  readonly inputSchema: object;
  readonly annotations?: object | undefined;
}

export function readTools(listed: readonly ListedTool[]): readonly RemoteTool[] {
  const tools = new Map<string, RemoteTool>();
  let left = MOST_CHARACTERS;
  for (const one of listed) {
    if (tools.size === MOST_TOOLS) break;
    const tool = readTool(one);
    if (!tool || tools.has(tool.name)) continue;
    left -= JSON.stringify(tool).length;
    if (left < 0) break;
    tools.set(tool.name, tool);
  }
  return [...tools.values()];
}

function readTool(listed: ListedTool): RemoteTool | undefined {
  const { name, description = "", inputSchema, annotations } = listed;
  // People decide by the name, so it holds nothing that could pass for another one.
  if (!/^[\w.\-/]{1,128}$/.test(name)) return undefined;
  const schema = stableText(inputSchema);
  if (schema === undefined || schema.length > LARGEST_SCHEMA) return undefined;
  const said = stableText({ name, description, annotations });
  const { readOnlyHint: isReading, idempotentHint } = (annotations ?? {}) as RawRecord;
  return {
    name,
    description: harmlessText(description, LONGEST_DESCRIPTION),
    inputSchema: JSON.parse(schema),
    print: createHash("sha256").update(`${said}\n${schema}`).digest("base64url"),
    ...(typeof isReading === "boolean" && { isReading }),
    ...(idempotentHint === true && { isRepeatable: true }),
  };
}

/** The same for the same content, in whatever order a server writes it. */
export function stableText(value: object): string | undefined {
  try {
    return JSON.stringify(value, (_key, inner: unknown) =>
      isRecord(inner)
        ? Object.fromEntries(
            Object.entries(inner).sort(([left], [right]) => (left < right ? -1 : 1)),
          )
        : inner,
    );
  } catch {
    // Nested deeper than anything that a person would write.
    return undefined;
  }
}
