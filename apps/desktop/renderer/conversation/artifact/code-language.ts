/*
 * Finds the highlighter's name for the language of a file. What `codeNamed` knows by the whole
 * name goes before the extension, which is then taken as it is or looked up.
 */
import { codeNamed, fileExtension } from "../../design/files/names.ts";

/**
 * Extensions that are already the name of their language.
 */
const named = new Set(
  "tsx jsx json yaml toml xml html css scss less markdown sql bash fish go java c cpp php swift r lua dart scala vue svelte proto graphql diff ini".split(
    " ",
  ),
);

const languages: Readonly<Record<string, string>> = {
  ts: "typescript",
  js: "javascript",
  mjs: "javascript",
  cjs: "javascript",
  jsonl: "json",
  ndjson: "json",
  yml: "yaml",
  svg: "xml",
  htm: "html",
  md: "markdown",
  sh: "bash",
  zsh: "bash",
  ps1: "powershell",
  py: "python",
  rb: "ruby",
  rs: "rust",
  kt: "kotlin",
  kts: "kotlin",
  h: "c",
  cc: "cpp",
  hpp: "cpp",
  cs: "csharp",
  pl: "perl",
  ex: "elixir",
  exs: "elixir",
  gradle: "groovy",
  gql: "graphql",
  tf: "hcl",
  patch: "diff",
  conf: "ini",
  env: "dotenv",
};

/** What the highlighter calls the language of a file; "text" for none. */
export function codeLanguageOf(fileName: string): string {
  // "src/App.TSX?raw=a/b" becomes "app.tsx". The query is cut first, since a slash in it would
  // otherwise pass for the last part of the path.
  const name = fileName.split(/[?#]/, 1)[0]?.split("/").at(-1)?.toLowerCase() ?? "";
  const extension = fileExtension(name);
  return codeNamed(name) ?? (named.has(extension) ? extension : (languages[extension] ?? "text"));
}
