// The arguments of a tool that wants to run on somebody's computer. They come from an
// agent, so nothing about their form is certain, and what has no face is made visible.

import { showControls } from "../visible-controls.ts";

export interface ToolInput {
  readonly path: string;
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
}

export function toolInput(input: Readonly<Record<string, unknown>> = {}): ToolInput {
  const given = (name: string) => (typeof input[name] === "string" ? (input[name] as string) : "");
  const text = (name: string) => showControls(given(name));
  const { argv, env, size } = input;
  return {
    path: text("path"),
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
    commandText:
      text("command") || (Array.isArray(argv) ? showControls(argv.map(String).join(" ")) : ""),
    argv,
    environment:
      typeof env === "object" && env !== null
        ? showControls(
            Object.entries(env)
              .map(([name, value]) => `${name}=${String(value)}`)
              .join("\n"),
          )
        : "",
    cwd: text("cwd"),
    stdin: text("stdin"),
    bundleId: text("bundle_id"),
    origin: text("origin"),
  };
}
