import { expect, test } from "vitest";
import { openExternalSafe } from "./navigation-guards.ts";

test.each([
  ["https://example.com/a?b=c", ["https://example.com/a?b=c"]],
  [
    "mailto:a@b.example?subject=Hi%20you&attach=/etc/passwd&Attachment=x&cc=c%40d.example",
    ["mailto:a@b.example?subject=Hi%20you&cc=c%40d.example"],
  ],
  ["mailto:a',attachment='/x?subject='y", ["mailto:a%27,attachment=%27/x?subject=%27y"]],
  ["mailto:a@b.example", ["mailto:a@b.example"]],
  ["http://example.com/", []],
  ["file:///etc/passwd", []],
  ["vscode://open", []],
  ["no address", []],
])("the system gets of the link %s: %s", (link, opened) => {
  const given: string[] = [];
  openExternalSafe({ openExternal: async (url) => void given.push(url) }, link);
  expect(given).toEqual(opened);
});
