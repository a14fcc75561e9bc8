// The few words of JSON schema in which tools tell models what they take, and what they
// answer.

import type { Tool, ToolAnswer } from "@orvane/model-servers";
import { Ajv } from "ajv";
import { mendFirst } from "../../office/remarks.ts";
import type { Outcome } from "../approval.ts";
import type { BeyondWish } from "../wish.ts";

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

export const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** What comes of a tool that may fail without an error. */
export interface Told extends ToolAnswer {
  readonly outcome: Outcome;
  /** What people read of it in the end, where its input doesn't say all. */
  readonly about?: string;
}

export const done = (text: string, about = ""): Told => ({ outcome: "done", text, about });

/** Does what is wished for, after a yes where it reaches others. The model is then told `told`. */
export type Beyond = (wish: BeyondWish, told: Told) => Promise<Told>;

export type OwnTool = Omit<Tool, "run"> & {
  /** What people read while it runs; by default it is made of its name and input. */
  readonly title?: string;
  run(input: Input): Promise<string | ToolAnswer | Told>;
};

/** What a schema doesn't name is told, and not left out unheard. */
const strict = (schema: Tool["parameters"]): Schema =>
  JSON.parse(JSON.stringify(schema), (_name, part) =>
    part?.type === "object" && part.properties ? { ...part, additionalProperties: false } : part,
  );

/** Some write null for what they leave out. An empty cell of a list keeps its place. */
const withoutNulls = (input: Input): Input =>
  JSON.parse(JSON.stringify(input), function (this: unknown, _name, value) {
    return value === null && !Array.isArray(this) ? undefined : value;
  });

/** Some servers read texts of JSON for their models, and others send records as texts. */
function asWanted(value: unknown, { type }: Schema): unknown {
  if (type !== "string") return unpacked(value);
  const isRecord = typeof value === "object" && value !== null && !Array.isArray(value);
  return isRecord ? JSON.stringify(value, null, 2) : value;
}

/**
 * The tool runs only with what it said that it takes: a model that sends something else hears what
 * to mend. No schema of a stranger comes here, as checking it might never end.
 */
export function checked<T extends OwnTool>(tool: T): T {
  const { properties = {} } = tool.parameters as { readonly properties?: Record<string, Schema> };
  const run = async (input: Input) => {
    const given = Object.entries(withoutNulls(input));
    const read = Object.fromEntries(
      given.map(([name, value]) => [name, asWanted(value, properties[name] ?? {})]),
    );
    const options = { allErrors: true, coerceTypes: true, meta: false, validateSchema: false };
    const check = new Ajv(options).compile(strict(tool.parameters));
    check(read);
    const troubles = (check.errors ?? []).map(({ instancePath, message, params }) => {
      const about = [params.allowedValues ?? params.additionalProperty ?? []].flat().join(", ");
      return `${instancePath || "It"} ${message}${about && `: ${about}`}`;
    });
    mendFirst(troubles);
    return tool.run(read);
  };
  return { ...tool, run };
}
