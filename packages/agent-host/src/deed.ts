// What a step would do, told by what it carries. What a program calls it is only a label:
// a model that was misled writes harmless ones.

import { resolve } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { FileChange, Step } from "./talk.ts";

export type Fields = Readonly<Record<string, unknown>>;

interface Beside {
  /** Places that it names beside. */
  readonly paths: readonly string[];
  /** What else the tool is given: whoever says yes has to see that, too. */
  readonly rest: Fields;
  /** What the program calls it, where nothing else says what it does. */
  readonly label?: string;
}

export type Deed = Beside &
  (
    | {
        readonly kind: "command";
        readonly command: string;
        /** Null for the folder that the program works in. */
        readonly cwd: string | null;
        readonly env: Fields | null;
      }
    | { readonly kind: "change"; readonly changes: readonly FileChange[] }
    | { readonly kind: "read" }
    | { readonly kind: "search"; readonly pattern: string }
    /** Places, and no word of what is done there. */
    | { readonly kind: "files" }
    | { readonly kind: "other" }
  );

export function deedOf(step: Step): Deed {
  const deed = deedFrom(step);
  const { offers, ...told } = step.words ?? {};
  // Many say again what a field of the tool says.
  const words = without(told, (_name, value) => Object.values(deed.rest).includes(value));
  const isUnclear = deed.kind === "other" && offers !== undefined;
  return { ...deed, rest: { ...deed.rest, ...words, ...(isUnclear && { offers }) } };
}

function deedFrom({ kind, title, paths: places, changes, input: given }: Step): Deed {
  const addresses = places.filter(isAddress);
  const told = places.filter((place) => !isAddress(place));
  const input = addresses.length > 0 ? { ...given, addresses } : given;
  const named = Object.entries(input).flatMap(([name, value]) => pathsIn(name, value));
  const paths = [...new Set([...told, ...named])];
  const command = commandIn(input);
  if (command) {
    const { rest, ...what } = command;
    const isSeen = (path: string) => path === what.cwd || named.includes(path);
    return {
      kind: "command",
      ...what,
      paths: told.filter((path) => !isSeen(path)),
      rest: changes.length > 0 ? { ...rest, changes } : rest,
    };
  }
  if (changes.length > 0) {
    const isChanged = (path: string) => changes.some((change) => isSamePlace(change.path, path));
    const shown = new ShownTexts(changes);
    const rest = without(
      input,
      (name, value) => pathsIn(name, value).length > 0 || (isText(name) && shown.repeats(value)),
    );
    return { kind: "change", changes, paths: paths.filter((path) => !isChanged(path)), rest };
  }
  const rest = without(input, (name, value) => pathsIn(name, value).length > 0);
  const pattern = patternNames.find((name) => typeof rest[name] === "string");
  // A query without a place may be one to the web.
  if (kind === "search" && pattern && (pattern !== "query" || paths.length > 0)) {
    const left = without(rest, (name) => name === pattern);
    if (isHarmless(without(left, (name) => filterNames.includes(name))))
      return { kind: "search", paths, pattern: String(rest[pattern]), rest: left };
  }
  if (paths.length === 0 || !isHarmless(rest)) return { kind: "other", paths, rest, label: title };
  const isRead = kind === "read";
  // Of what is done to files, only the label may say that they are deleted.
  const isTold = paths.includes(title) || (isRead && Object.keys(input).length > 0);
  return {
    kind: isRead ? "read" : "files",
    paths,
    rest,
    ...(!isTold && { label: title }),
  };
}

/** Whether it is still what the person was shown. Labels may change, and what only repeats it. */
export function isSameDeed(one: Step, other: Step, folder: string): boolean {
  return isDeepStrictEqual(coreOf(one, folder), coreOf(other, folder));
}

function coreOf(step: Step, folder: string): unknown {
  const deed = deedOf(step);
  switch (deed.kind) {
    case "command":
      return [deed.command, resolve(folder, deed.cwd ?? ""), deed.env, tellingIn(deed.rest)];
    case "change":
      return [deed.changes, deed.paths, tellingIn(deed.rest)];
    case "other":
      return [step.input, deed.paths];
    default:
      return { ...deed, rest: null };
  }
}

/** Programs add what they say of a step, and how long it may take. */
const tellingIn = (rest: Fields) =>
  without(rest, (name, value) => name === "description" || isHarmless({ value }));

const commandNames = ["command", "cmd", "command_line", "commandLine", "argv", "script"];
const folderNames = ["workdir", "cwd", "working_directory", "workingDirectory", "directory"];
const environmentNames = ["env", "environment"];
const patternNames = ["pattern", "query"];
/** They narrow a search, and do nothing else. */
const filterNames = ["glob", "include", "exclude", "output_mode", "type"];

/**
 * Some programs leave out the folder of a command when they ask for it. What isn't told
 * anew of a tool's input still holds. Names that mean the same take each other's place.
 */
export function toldAnew(before: Fields, given: Fields): Fields {
  const told = without(given, (_name, value) => value === null || value === undefined);
  const names = [commandNames, folderNames, environmentNames].filter((group) =>
    group.some((name) => Object.hasOwn(told, name)),
  );
  return { ...without(before, (name) => names.flat().includes(name)), ...told };
}

type Command = Omit<Extract<Deed, { kind: "command" }>, "kind" | "paths">;

function commandIn(input: Fields): Command | undefined {
  const name = commandNames.find((one) => commandLine(input[one]) !== "");
  if (name === undefined) return undefined;
  const folder = folderNames.find((one) => typeof input[one] === "string");
  const environment = environmentNames.find((one) => isFields(input[one]));
  const hasArguments = commandLine(input.args) !== "";
  const told = [name, folder, environment, hasArguments && "args"];
  return {
    command: [commandLine(input[name]), commandLine(input.args)].filter(Boolean).join(" "),
    cwd: folder === undefined ? null : String(input[folder]),
    env: environment === undefined ? null : (input[environment] as Fields),
    rest: without(input, (one) => told.includes(one)),
  };
}

/** Some give a command as the list of its words. Empty for what is none. */
function commandLine(value: unknown): string {
  if (Array.isArray(value)) return value.map(quoted).join(" ");
  return typeof value === "string" && value.trim() !== "" ? value : "";
}

/** A shell would read it back like this: one word stays one. */
function quoted(word: unknown): string {
  const text = typeof word === "string" ? word : JSON.stringify(word);
  return /^[\w@%+=:,./-]+$/.test(text) ? text : `'${text.replaceAll("'", `'\\''`)}'`;
}

const isFields = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

function without(fields: Fields, isLeftOut: (name: string, value: unknown) => boolean): Fields {
  return Object.fromEntries(Object.entries(fields).filter((field) => !isLeftOut(...field)));
}

/** Numbers and switches can't say what to do. */
const isHarmless = (fields: Fields) =>
  Object.values(fields).every(
    (value) => value === null || ["number", "boolean"].includes(typeof value),
  );

/** Whoever opens one tells somebody else what it holds. */
const isAddress = (place: string) => /^\s*[a-z][\w+.-]*:\/\//i.test(place);

function pathsIn(name: string, value: unknown): readonly string[] {
  if (!/(?:(?:path|file|filename|dir|folder)s?|director(?:y|ies))$/i.test(name)) return [];
  const paths = [value].flat();
  const isPath = (path: unknown): path is string =>
    typeof path === "string" && path !== "" && !/[\n\r]/.test(path) && !isAddress(path);
  return paths.every(isPath) ? paths : [];
}

const isSamePlace = (one: string, other: string) => one === other || one.endsWith(`/${other}`);

const isText = (name: string) => /(?:content|text|string|str|diff|patch|old|new)s?$/i.test(name);

/** What the person sees of changes. Many tools are given the same once more. */
class ShownTexts {
  readonly #texts: readonly string[];
  readonly #lines: ReadonlySet<string>;
  readonly #frame: ReadonlySet<string>;

  constructor(changes: readonly FileChange[]) {
    this.#texts = changes.flatMap(({ before, after }) => [before ?? "", after]);
    this.#lines = new Set(this.#texts.flatMap((text) => text.split(/\r?\n/)));
    const heads = ["Index: ", "--- ", "+++ "];
    this.#frame = new Set(changes.flatMap(({ path }) => heads.map((head) => head + path)));
  }

  repeats(value: unknown): boolean {
    if (typeof value !== "string") return false;
    if (this.#texts.some((text) => text.includes(value))) return true;
    return value.split(/\r?\n/).every((line) => this.#frame.has(line) || this.#isOfDiff(line));
  }

  #isOfDiff(line: string): boolean {
    const isMark = /^(?:=*|@@ [-+\d, ]+ @@|\\ No newline at end of file)$/.test(line);
    return isMark || (/^[-+ ]/.test(line) && this.#lines.has(line.slice(1)));
  }
}
