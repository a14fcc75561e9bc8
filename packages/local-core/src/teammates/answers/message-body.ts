// An answer as the message that stays: blocks in sessions, one text in groups.

import type { MessageBlock } from "@orvane/protocol/records/messages";
import { attachmentBlock, type GroupBody, groupBody } from "../../conversation/message-bodies.ts";
import type { FileRow } from "../../store/rows.ts";
import type { Pause } from "../../workspace/spending.ts";
import type { Wish } from "../wish.ts";
import type { Figures, Reply } from "./reply.ts";

export function answerBlocks(reply: Reply, files: readonly FileRow[], id: string): MessageBlock[] {
  return [
    ...(reply.before ?? []),
    ...(hasText(reply) ? [textBlock(reply)] : []),
    ...(reply.paused ? [pauseBlock(reply.paused)] : []),
    ...(reply.quoted ? [quotedBlock(reply.quoted)] : []),
    ...(reply.figures ? figureBlocks(reply.figures) : []),
    ...(reply.blocks ?? []),
    ...(reply.card ? [{ type: "ui", spec: reply.card, id: `${id}:card` } as const] : []),
    ...files.map(attachmentBlock),
    ...(reply.error ? [errorNotice(reply.error, reply)] : []),
  ];
}

/** Where somebody stopped it before its first word, the text without any says so. */
const hasText = ({ text, isCutOff, error }: Reply) => text !== "" || (isCutOff && !error);

const textBlock = ({ text, isCutOff }: Reply): MessageBlock => ({
  type: "text",
  text,
  ...(isCutOff && { isCutOff }),
});

/** The code with which a turn fails, if it does. */
export const errorOf = ({ paused, error }: Reply) => (paused ? "limit_reached" : error);

const errorNotice = (code: string, { recoveryHint, question }: Reply): MessageBlock => ({
  type: "notice",
  key: "turn_error",
  code,
  ...(recoveryHint && { recoveryHint }),
  ...(question && { question }),
});

/** Pages say it in the language of their reader, and leave out messages without a word. */
const pauseBlock = (billingNotice: Pause): MessageBlock => ({
  type: "text",
  text: "A monthly credit limit is reached.",
  billingNotice,
});

const quotedBlock = ({ source, text }: NonNullable<Reply["quoted"]>): MessageBlock => ({
  type: "code",
  code: text,
  language: isJson(text) ? "json" : "text",
  caption: source,
});

function isJson(text: string): boolean {
  if (!/^\s*[[{]/.test(text)) return false;
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** The fence is longer than any in the text, so that nothing of it gets out. */
function quotedText({ text }: NonNullable<Reply["quoted"]>): string {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map(({ length }) => length));
  const fence = "`".repeat(longest + 1);
  return `${fence}${isJson(text) ? "json" : "text"}\n${text}\n${fence}`;
}

/** Groups have a place for questions about accounts, which only their owners see. */
export const canAskInGroup = ({ kind }: Wish) => kind === "connector" || kind === "request";

export function groupAnswer(reply: Reply, files: readonly FileRow[]): GroupBody {
  const text = [
    reply.text,
    ...(reply.quoted ? [quotedText(reply.quoted)] : []),
    ...(reply.figures ? [figureText(reply.figures)] : []),
  ].join("\n\n");
  const error = errorOf(reply);
  return {
    ...groupBody({ content: text, entities: [], replyTo: null }, files),
    ...(reply.isCutOff && { is_cut_off: true }),
    ...(reply.hasFailed && { has_failed: true }),
    ...(reply.card !== undefined && { ui: reply.card }),
    ...(error && {
      error: { code: error, ...(reply.recoveryHint && { recovery_hint: true }) },
    }),
  };
}

function figureBlocks({ metrics, chart, table }: Figures): MessageBlock[] {
  return [
    { type: "metric", items: metrics },
    {
      type: "chart",
      kind: "bars",
      label: chart.title,
      valueLabel: chart.total,
      data: chart.values,
      labels: chart.labels,
    },
    {
      type: "table",
      headers: table.headers,
      rows: table.rows,
      emphasizeColumn: table.emphasized,
    },
  ];
}

/** The same for groups, whose messages are one text. */
function figureText({ metrics, table }: Figures): string {
  const line = (cells: readonly string[]) => `| ${cells.join(" | ")} |`;
  const marks = table.headers.map((_, column) => (column === 0 ? "---" : "---:"));
  return [
    metrics.map(({ label, value }) => `**${value}** ${label.toLowerCase()}`).join(" · "),
    "",
    ...[table.headers, marks, ...table.rows].map(line),
  ].join("\n");
}
