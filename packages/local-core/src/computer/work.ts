// What a service and a member's computer say to each other while an agent answers there. Each reads
// the other one as it would anybody. The service's side are the files that begin with "member", the
// computer's those with "lent".

import { parseLimited } from "@orvane/protocol/limited-json";
import { readWorkPart } from "@orvane/protocol/reading";
import type { ComputerWork } from "@orvane/protocol/records/computer-work";
import { fail } from "../failure.ts";

/** All other texts are names, or as short as one. */
const longTexts: readonly string[] = [
  "after",
  "before",
  "message",
  "path",
  "sessionId",
  "text",
  "title",
  "url",
];
/** Files have the longest ones, and are read by how they end. */
const LONGEST_NAME = 255;

const withShortNames = (field: string, value: unknown) =>
  typeof value === "string" && !longTexts.includes(field) ? value.slice(0, LONGEST_NAME) : value;

export const readWork = <Part extends keyof ComputerWork>(
  part: Part,
  said: string,
): ComputerWork[Part] =>
  readWorkPart(part, parseLimited(said, withShortNames)) ??
  fail("validation", "invalid_argument", `This can't be read as ${part}`);

/** What a service calls its own teammates, where it names the program that is to answer. */
export const TEAMMATE = "teammate";

/** What a service doesn't learn of a step, places of the computer and commands among it. */
export const emptyStep = { paths: [], changes: [], input: {} } as const;
