// The words of a message, for search and previews, or why it has none.

import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { answerAsRead } from "@orvane/protocol/prose-tags";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import type { ChatBody, GroupBody } from "./message-bodies.ts";

/** As it was written; or, for what an agent wrote, without what its readers don't see. */
export function plainTextOf(body: ChatBody | GroupBody, isReadByPeople = false): string {
  const read = isReadByPeople ? answerAsRead : (text: string) => text;
  const words =
    "blocks" in body
      ? wordsOf(body.blocks).map((block) =>
          block.type === "text"
            ? read(textOfBlock(block), block.isCutOff)
            : textOfBlock(block, isReadByPeople),
        )
      : [read(body.content, body.is_cut_off), textOfCard(body.ui, !isReadByPeople)];
  const names = namesOfFiles(body).filter(Boolean);
  // On one line, a name would look like the last of the words.
  return [words.filter(Boolean).join("\n"), ...names].filter(Boolean).join("\n· ");
}

function namesOfFiles(body: ChatBody | GroupBody): readonly string[] {
  if ("blocks" in body)
    return body.blocks.flatMap((block) => (block.type === "attachment" ? [block.name] : []));
  const { images = [], files = [] } = body.attachments ?? {};
  return [...images.map(({ alt }) => alt ?? ""), ...files.map(({ name }) => name)];
}

/** What a model's server says of its own trouble is not the teammate's word. */
function wordsOf(blocks: readonly MessageBlock[]): readonly MessageBlock[] {
  const hasFailed = blocks.some((block) => block.type === "notice" && block.key === "turn_error");
  return hasFailed ? blocks.filter(({ type }) => type !== "quote") : blocks;
}

/** Why an answer broke off. Pages say it in the language of their reader. */
export function failureIn(
  body: ChatBody | GroupBody,
): { readonly code: string; readonly question?: string } | null {
  if (!("blocks" in body)) return body.error ?? null;
  for (const block of body.blocks) {
    if (block.type === "notice" && block.key === "turn_error") {
      const { code, question } = block;
      return { code, ...(question && { question }) };
    }
    if (block.type === "text" && block.billingNotice) return { code: "limit_reached" };
  }
  return null;
}

function textOfBlock(block: MessageBlock, isReadByPeople = false): string {
  switch (block.type) {
    case "text":
      // Pages have words of their own for it.
      return block.billingNotice ? "" : block.text;
    case "heading":
    case "quote":
      return block.text;
    case "code":
      return block.code;
    case "diff":
      return block.lines.map(({ text }) => text).join("\n");
    case "list":
      return block.items.join("\n");
    case "table":
      return [block.headers, ...block.rows].map((cells) => cells.join(" ")).join("\n");
    case "metric":
      return block.items.map(({ label, value }) => `${label} ${value}`).join("\n");
    case "chart":
      return block.label;
    case "attachment":
    // What led to an answer is none of its words.
    case "steps":
    case "reasoning":
      return "";
    case "citation":
      return block.sources.map(({ title }) => title).join("\n");
    case "image":
      return block.alt;
    case "approval":
      return block.title;
    case "ui":
      // Whoever offered a choice knows all of it.
      return textOfCard(block.spec, !isReadByPeople);
    case "notice":
      return block.key === "scheduled_run" ? block.text : "";
  }
}
