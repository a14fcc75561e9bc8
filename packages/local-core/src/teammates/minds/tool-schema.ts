// The few words of JSON schema in which tools tell models what they take, and what they
// answer.

import type { Tool, ToolAnswer } from "@orvane/model-servers";
import type { Outcome } from "../approval.ts";

export type Input = Readonly<Record<string, unknown>>;
type Schema = Readonly<Record<string, unknown>>;

export const text = (description?: string): Schema => ({
  type: "string",
  ...(description && { description }),
});

export const listOf = (items: Schema): Schema => ({ type: "array", items });

export const record = (
  properties: Readonly<Record<string, Schema>>,
  ...required: string[]
): Schema => ({
  type: "object",
  properties,
  ...(required.length > 0 && { required }),
});

/** Models send what they like: some write their lists and records as a text of JSON. */
export function unpacked(value: unknown): unknown {
  if (typeof value !== "string" || !/^\s*[[{]/.test(value)) return value;
  try {
    return unpacked(JSON.parse(value));
  } catch {
    return value;
  }
}

export function list(value: unknown): readonly unknown[] {
  const items = unpacked(value);
  return Array.isArray(items) ? items : [];
}

/** What comes of a tool that may fail without an error. */
export interface Told extends ToolAnswer {
  readonly outcome: Outcome;
}

export type OwnTool = Omit<Tool, "run"> & {
  /** What people read while it runs; by default it is made of its name and input. */
  readonly title?: string;
  run(input: Input): Promise<string | ToolAnswer | Told>;
};

interface RecordSchema {
  readonly properties?: Readonly<Record<string, Schema | undefined>>;
  readonly required?: readonly string[];
}

/**
 * The tool runs only with all that it needs: what a model left out would be written, run or
 * said as "undefined". Where JSON is wanted as text, some give the record itself.
 */
export function needingAll<T extends OwnTool>(tool: T): T {
  const { properties = {}, required = [] } = tool.parameters as RecordSchema;
  const textOf = (name: string, value: unknown) =>
    properties[name]?.type === "string" && typeof value === "object" && value !== null
      ? JSON.stringify(value, null, 2)
      : value;
  const run = async (input: Input) => {
    const missing = required.find((name) => input[name] === undefined || input[name] === null);
    if (missing !== undefined) throw new Error(`"${missing}" is missing`);
    const read = Object.entries(input).map(([name, value]) => [name, textOf(name, value)]);
    return tool.run(Object.fromEntries(read));
  };
  return { ...tool, run };
}
