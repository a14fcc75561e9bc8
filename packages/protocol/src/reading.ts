// What comes from elsewhere may hold anything: a member's request, and all that a service
// answers and tells. It is read by the types that say what it should be, of which
// `npm run shapes` makes shapes.json. A field that doesn't fit is null where it may be, and else
// left out. So is a record that lacks a field which it needs, up to the list or the field that
// it stands in.

import type { CoreEvents, DomainEvent } from "./core-events.ts";
import type { CoreCommands, CoreQueries } from "./core-operations.ts";
import type { CoreError } from "./core-protocol.ts";
import { isRecord, type RawRecord } from "./raw-record.ts";
import type { ComputerWork } from "./records/computer-work.ts";
import described from "./shapes.json" with { type: "json" };
import type { WebRoutes } from "./web-routes.ts";

/** Everything that can be read. What a service of an earlier release doesn't tell is optional. */
export interface Shapes {
  readonly queries: CoreQueries;
  readonly commands: CoreCommands;
  readonly routes: WebRoutes;
  readonly events: CoreEvents;
  readonly work: ComputerWork;
}

/** The part of JSON Schema in which types are described. */
interface Shape {
  readonly $ref?: string;
  readonly type?: string | readonly string[];
  readonly const?: unknown;
  readonly enum?: readonly unknown[];
  readonly anyOf?: readonly Shape[];
  readonly not?: Shape;
  readonly items?: Shape;
  readonly properties?: Readonly<Record<string, Shape>>;
  readonly required?: readonly string[];
  readonly additionalProperties?: Shape | false;
}

const shapes = described.definitions as unknown as Readonly<Record<string, Shape>>;
const tables = ["CoreQueries", "CoreCommands", "WebRoutes"].map((name) => shapes[name]);

const resolved = (shape: Shape): Shape =>
  shape.$ref ? (shapes[shape.$ref.slice(shape.$ref.lastIndexOf("/") + 1)] ?? {}) : shape;

/**
 * No language puts so many accents on a letter, nor anybody so many colours on a face. A browser
 * would stand still for a minute to draw thousands.
 */
const MOST_MARKS = 100;
const heaps = /[\p{M}\p{Emoji_Modifier}\u200c\u200d]{2,}/gu;

/** Each run is looked at once. A mark may be made of two halves. */
const withFewMarks = (text: string) =>
  text.replace(heaps, (marks) =>
    marks.length > MOST_MARKS ? Array.from(marks).slice(0, MOST_MARKS).join("") : marks,
  );

/** Undefined where the value doesn't fit. One that does, whole, is the same afterwards. */
function read(described: Shape, value: unknown): unknown {
  const shape = resolved(described);
  if (shape.anyOf) return readOneOf(shape.anyOf, value);
  if (shape.not || ("const" in shape && value !== shape.const)) return undefined;
  if (shape.enum && !shape.enum.includes(value)) return undefined;
  if (shape.type && !shape.type.includes(typeOf(value))) return undefined;
  if (typeof value === "string") return withFewMarks(value);
  if (Array.isArray(value)) return shape.items ? readList(shape.items, value) : value;
  return isRecord(value) && shape.type ? readRecord(shape, value) : value;
}

const typeOf = (value: unknown) =>
  value === null ? "null" : Array.isArray(value) ? "array" : typeof value;

function readList(shape: Shape, values: readonly unknown[]): readonly unknown[] {
  const fitting = values.map((value) => read(shape, value));
  return fitting.every((value, index) => value === values[index])
    ? values
    : fitting.filter((value) => value !== undefined);
}

function readRecord(shape: Shape, value: RawRecord): RawRecord | undefined {
  const fields = readFields(shape, value);
  return shape.required?.every((name) => Object.hasOwn(fields, name)) === false
    ? undefined
    : fields;
}

function readFields(
  { properties = {}, additionalProperties = {} }: Shape,
  value: RawRecord,
): RawRecord {
  const entries = Object.entries(value);
  const fitting = entries.flatMap(([name, given]) => {
    const shape = Object.hasOwn(properties, name) ? properties[name] : additionalProperties;
    const field = shape ? (read(shape, given) ?? read(shape, null)) : undefined;
    return field === undefined ? [] : [[name, field] as const];
  });
  const isWhole =
    fitting.length === entries.length && fitting.every(([name, field]) => field === value[name]);
  return isWhole ? value : Object.fromEntries(fitting);
}

/** What fits no kind of record whole is read as the one of which the most is left. */
function readOneOf(kinds: readonly Shape[], value: unknown): unknown {
  let most: unknown;
  for (const kind of kinds) {
    const reading = read(kind, value);
    if (reading === value) return value;
    if (reading !== undefined && (most === undefined || lengthOf(reading) > lengthOf(most)))
      most = reading;
  }
  return most;
}

const lengthOf = (reading: unknown) => JSON.stringify(reading).length;

type Part = "params" | "query" | "body" | "answer";

/** By the name of an operation or a route. */
function shapeOf(name: string, part: Part): Shape {
  const table = tables.find((one) => one?.properties && Object.hasOwn(one.properties, name));
  return table?.properties?.[name]?.properties?.[part] ?? {};
}

export const readAnswer = (name: string, answer: unknown): unknown =>
  read(shapeOf(name, "answer"), answer);

export const readWorkPart = <Part extends keyof ComputerWork>(part: Part, said: unknown) =>
  read(shapes.ComputerWork?.properties?.[part] ?? {}, said) as ComputerWork[Part] | undefined;

export const readError = (error: unknown) =>
  read({ $ref: "CoreError" }, error) as CoreError | undefined;

/** Fields that nobody asked for are left out. Whoever answers says which there have to be. */
export function readAsked(
  name: string,
  part: Exclude<Part, "answer">,
  asked: unknown,
  refuse: (field: string) => never,
): RawRecord {
  if (!isRecord(asked)) return {};
  const { properties = {}, additionalProperties = {} } = resolved(shapeOf(name, part));
  const fields = Object.entries(asked).flatMap(([field, given]) => {
    const shape = Object.hasOwn(properties, field) ? properties[field] : additionalProperties;
    const value = shape ? read(shape, given) : undefined;
    if (value !== undefined) return [[field, value]];
    return !shape || given === null ? [] : refuse(field);
  });
  return Object.fromEntries(fields);
}

export function readEvent(event: unknown): DomainEvent | undefined {
  if (!isRecord(event)) return undefined;
  const { rev, topic, kind } = event;
  const payloads = shapes.CoreEvents?.properties ?? {};
  const isOne = Number.isSafeInteger(rev) && typeof topic === "string" && typeof kind === "string";
  const shape = isOne && Object.hasOwn(payloads, kind) ? payloads[kind] : undefined;
  const payload = shape && read(shape, event.payload);
  return payload === undefined ? undefined : ({ rev, topic, kind, payload } as DomainEvent);
}
