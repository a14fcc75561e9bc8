// The answer to a form inside a message is itself a message: a first line that
// names the form, then one line for each field.

import { isCardAnswer } from "../card-answer.ts";
import type { ChatMessage, OutboxItem, UiSubmission } from "../records/messages.ts";

const firstLine = /^\[ui-submit ref=([A-Za-z\d_:.-]{1,128}) rev=(\d{1,4})\] ?(.*)$/;

export function oneLine(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

/** Other white space in a value is the reader's own. */
const withoutBreaks = (value: string) =>
  value.replace(/\s+/g, (space) => (/[\r\n]/.test(space) ? " " : space));

/** The first colon with a blank ends the name of a field, so one within it gets a blank that binds. */
const fieldName = (label: string) => oneLine(label).replaceAll(": ", ":\u00a0");

export const fieldLines = (fields: UiSubmission["fields"]): string[] =>
  fields.map(({ label, value }) => `${fieldName(label)}: ${withoutBreaks(value)}`);

export function formatUiSubmit({ ref, rev, label, fields }: UiSubmission): string {
  return [`[ui-submit ref=${ref} rev=${rev}] ${oneLine(label)}`, ...fieldLines(fields)].join("\n");
}

export function parseUiSubmit(text: string): UiSubmission | null {
  const [first = "", ...lines] = text.trim().split("\n");
  const match = firstLine.exec(first);
  if (!match) return null;
  const [, ref = "", rev, label = ""] = match;
  const fields = lines.flatMap((line) => {
    // A last field without a value has lost the blank behind its name, as messages do.
    const split = `${line} `.indexOf(": ");
    return split < 1 ? [] : [{ label: line.slice(0, split), value: line.slice(split + 2) }];
  });
  return { ref, rev: Number(rev) || 1, label: label.trim(), fields };
}

/** What may answer a form: the reader's own messages, and those on their way. */
export function submissionTexts(
  messages: readonly ChatMessage[],
  outbox: readonly OutboxItem[],
): readonly string[] {
  const said = messages
    .filter(({ author }) => author === "human")
    .flatMap(({ blocks }) => blocks.flatMap((block) => (block.type === "text" ? block.text : [])));
  return [...said, ...outbox.map(({ content }) => content)].filter(isCardAnswer);
}

/** The latest answer to each form: the highest revision, and of equal ones the later. */
export function collectSubmissions(texts: readonly string[]): ReadonlyMap<string, UiSubmission> {
  const latest = new Map<string, UiSubmission>();
  for (const submission of texts.map(parseUiSubmit)) {
    if (submission && submission.rev >= (latest.get(submission.ref)?.rev ?? 0))
      latest.set(submission.ref, submission);
  }
  return latest;
}
