/*
 * Checks which addresses reach a stubbed window's open function, and with which arguments.
 */
import { expect, test, vi } from "vitest";
import { openExternalHyperlink } from "./external-link.ts";

test.each([
  ["https://example.org/a?b#c", true],
  ["HTTPS://example.org/", true],
  ["http://example.org/", false],
  ["mailto:someone@example.org", false],
  ["javascript:alert(1)", false],
  [" java\nscript:alert(1)", false],
  ["file:///etc/passwd", false],
  ["data:text/html,hello", false],
  ["ms-settings:display", false],
  ["notes.docx", false],
])("%j is opened: %s", (url, isOpened) => {
  const open = vi.fn();
  openExternalHyperlink(url, undefined, { open });
  const calls = isOpened ? [[new URL(url).href, "_blank", "noopener,noreferrer"]] : [];
  expect(open.mock.calls).toEqual(calls);
});
