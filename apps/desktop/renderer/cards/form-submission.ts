// The answer to a form inside a message is itself a message: a first line that
// names the form, then one line for each field.

import type { ChatMessage, OutboxItem, UiSubmission } from "@orvane/protocol/records/messages";

const firstLine = /^\[ui-submit ref=([A-Za-z\d_:.-]{1,128}) rev=(\d{1,4})\] ?(.*)$/;

function oneLine(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

export function formatUiSubmit({ ref, rev, label, fields }: UiSubmission): string {
  const lines = fields.map(
    (field) => `${oneLine(field.label)}: ${field.value.replace(/\s*[\r\n]+\s*/g, " ")}`,
  );
  return [`[ui-submit ref=${ref} rev=${rev}] ${oneLine(label)}`, ...lines].join("\n");
}

export function parseUiSubmit(text: string): UiSubmission | null {
  const [first = "", ...lines] = text.trim().split("\n");
  const match = firstLine.exec(first);
  if (!match) return null;
  const [, ref = "", rev, label = ""] = match;
  const fields = lines.flatMap((line) => {
    const split = line.indexOf(": ");
    return split < 1 ? [] : [{ label: line.slice(0, split), value: line.slice(split + 2) }];
  });
  return { ref, rev: Number(rev) || 1, label: label.trim(), fields };
}

/** The latest answer to each form: the highest revision, and of equal ones the later. */
export function collectSubmissions(
  messages: readonly ChatMessage[],
  outbox: readonly OutboxItem[],
): ReadonlyMap<string, UiSubmission> {
  const texts = [
    ...messages.flatMap(({ author, blocks }) =>
      author === "human"
        ? blocks.flatMap((block) => (block.type === "text" ? [block.text] : []))
        : [],
    ),
    ...outbox.map(({ content }) => content),
  ];
  const latest = new Map<string, UiSubmission>();
  for (const text of texts) {
    const submission = text.startsWith("[ui-submit ") ? parseUiSubmit(text) : null;
    if (submission && submission.rev >= (latest.get(submission.ref)?.rev ?? 0))
      latest.set(submission.ref, submission);
  }
  return latest;
}
