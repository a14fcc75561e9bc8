/*
 * Runs heardReply over sample answers, each as if the teammate had overheard people talking among
 * themselves, and compares the text that comes back. Answers that are the silence mark in one of
 * its looser spellings must come back empty; real answers must come back letter for letter. The
 * second kind matters as much as the first, since an answer wrongly taken for the mark would
 * vanish without anybody noticing.
 */
import { expect, test } from "vitest";
import type { Reply } from "./answers/reply.ts";
import { heardReply, overheard } from "./silence.ts";

// The first three rows are marks: plain, in bold without brackets, and with reasons behind it that
// run over a line break within the 40 characters looked at. The others guard against a pattern
// that is too greedy. "Silently" begins with the mark's word but goes on with a letter, so it
// stays. The Russian, Japanese and Arabic rows fail if only Latin letters count as letters,
// because the whole answer would then look like punctuation around nothing; "7" does the same for
// digits. %j prints the texts as JSON, so empty strings and line breaks can be seen in the test's
// name.
test.each([
  ["(silent)", ""],
  ["**Silent.**", ""],
  ["*(Silent)* This is between\nthe two of you, and I had better leave you to it.", ""],
  ["Silently, I agree.", "Silently, I agree."],
  ["Привет, конечно.", "Привет, конечно."],
  ["はい、明日です。", "はい、明日です。"],
  ["نعم، غدًا", "نعم، غدًا"],
  ["7", "7"],
])("of an answer to people among themselves, %j is told as %j", (text, told) => {
  // The cast lets a bare text stand in for a whole reply. That is enough here, because the
  // decision rests on the text and the note alone, and the other fields that heardReply takes out
  // may be absent.
  expect(heardReply({ text } as Reply, overheard).text).toBe(told);
});
