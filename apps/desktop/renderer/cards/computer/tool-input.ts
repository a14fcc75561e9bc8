// The arguments of a tool that wants to run on somebody's computer. They come from an
// agent, so nothing about their form is certain, and what has no face is made visible. What
// the card of a tool has no place for is never left out: it stands in a box of its own.

import { showCommand, showControls } from "../visible-controls.ts";

type Fields = Readonly<Record<string, unknown>>;

export interface ToolInput {
  readonly path: string;
  readonly folder: string;
  readonly pattern: string;
  readonly query: string;
  readonly content: string;
  readonly oldText: string;
  readonly newText: string;
  readonly name: string;
  readonly size: unknown;
  readonly fileUrl: string;
  readonly mimeType: string;
  readonly overwrites: boolean;
  /** The command as one line, whichever way it was given. */
  readonly commandText: string;
  readonly argv: unknown;
  /** One line for each variable. */
  readonly environment: string;
  readonly cwd: string;
  readonly stdin: string;
  readonly bundleId: string;
  readonly origin: string;
  /** All else, a field a line. */
  readonly others: string;
}

/** What the card of each tool shows; that of any other shows nothing but the box. */
const places: Readonly<Record<string, readonly string[]>> = {
  read: ["path"],
  list_dir: ["path"],
  use_files: ["path", "folder"],
  search_files: ["path", "pattern", "query"],
  write: ["path", "content", "overwrite"],
  edit: ["path", "old_text", "new_text"],
  exec: ["command", "env", "cwd", "stdin"],
  save_file: ["path", "name", "size", "file_url", "mime_type", "overwrite"],
  app: ["name", "bundle_id"],
  site: ["origin"],
  settings: ["path", "folder"],
  own_folder: ["path"],
  own_words: ["path"],
};
/** The card reads all others as texts. */
const types: Readonly<Record<string, string>> = {
  size: "number",
  overwrite: "boolean",
  env: "object",
};

export function toolInput(tool: string, input: Fields = {}): ToolInput {
  const given = (name: string) => (typeof input[name] === "string" ? (input[name] as string) : "");
  const text = (name: string) => showControls(given(name));
  const { argv, env, size } = input;
  const isList = Array.isArray(argv) && given("command") === "";
  const isShown = (name: string, value: unknown) =>
    name === "argv"
      ? tool === "exec" && isList
      : places[tool]?.includes(name) && typeof value === (types[name] ?? "string");
  const { more, ...others } = Object.fromEntries(
    Object.entries(input).filter(([name, value]) => !isShown(name, value)),
  );
  return {
    path: text("path"),
    folder: text("folder"),
    pattern: text("pattern"),
    query: text("query"),
    content: text("content"),
    oldText: text("old_text"),
    newText: text("new_text"),
    name: text("name"),
    size,
    fileUrl: given("file_url"),
    mimeType: text("mime_type"),
    overwrites: input.overwrite === true,
    commandText: showCommand(isList ? argv.map(quoted).join(" ") : given("command")),
    argv,
    environment: variableLines(env),
    cwd: text("cwd"),
    stdin: showCommand(given("stdin")),
    bundleId: text("bundle_id"),
    origin: text("origin"),
    others: [fieldLines(others), fieldLines(more)].filter(Boolean).join("\n"),
  };
}

/** A word of its own stays one, as a shell would read it: `rm "a b"` isn't `rm a b`. */
function quoted(word: unknown): string {
  const text = typeof word === "string" ? word : JSON.stringify(word);
  return /^[^\s'"\\$`;&|<>()*?#~!{}[\]]+$/.test(text) ? text : `'${text.replaceAll("'", `'\\''`)}'`;
}

/** A variable that is emptied changes what a command does as well. */
function variableLines(env: unknown): string {
  if (typeof env !== "object" || env === null) return "";
  return showControls(
    Object.entries(env)
      .map((field) => fieldLine(field, "="))
      .join("\n"),
  );
}

function fieldLines(fields: unknown): string {
  if (typeof fields !== "object" || fields === null)
    return fields ? showControls(wordsOf(fields)) : "";
  const told = Object.entries(fields).filter(([, value]) => value !== null && value !== "");
  return showControls(told.map((field) => fieldLine(field, ": ")).join("\n"));
}

/** Only a new field begins at a line's very beginning. */
const fieldLine = ([name, value]: readonly [string, unknown], sign: string) =>
  `${name}${sign}${wordsOf(value)}`.replaceAll("\n", "\n  ");

function wordsOf(value: unknown): string {
  if (typeof value === "string") return value;
  // A line end within one would make two of it.
  const isList =
    Array.isArray(value) && value.every((one) => typeof one === "string" && !one.includes("\n"));
  return isList ? value.join("\n") : JSON.stringify(value, null, 2);
}
