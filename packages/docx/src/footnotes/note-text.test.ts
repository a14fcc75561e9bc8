/*
 * Checks that noteText trims each paragraph, joins them with single spaces and leaves out the
 * reference mark, so that a note of nothing but its mark gives an empty text.
 */
import type { Note } from "@orvane/core/models/word-document";
import { expect, test } from "vitest";
import { noteText } from "./note-text.ts";

const paragraph = (...runs: object[]) => ({ type: "paragraph", runs });
const text = (text: string) => ({ type: "text", text });
const mark = { type: "text", text: "1", noteRef: { kind: "footnote", id: "1" } };

test("a note reads as one line, without its mark and its empty paragraphs", () => {
  const content = [paragraph(mark, text(" First ")), paragraph(), paragraph(text("Second"))];
  expect(noteText({ content } as unknown as Note)).toBe("First Second");
  expect(noteText({ content: [paragraph(mark)] } as unknown as Note)).toBe("");
});
