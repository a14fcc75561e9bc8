// A message as markdown: what a copy of it holds, and what screen readers say.

import type { ChatMessage, MessageBlock } from "@orvane/protocol/records/messages";
import { oncePer } from "@orvane/protocol/remembered";
import { fencedCode } from "../../prose/marked-code.ts";
import { trimmedText } from "../trimmed-text.ts";

function tableRow(cells: readonly string[]): string {
  return `| ${cells.join(" | ")} |`;
}

function blockToMarkdown(block: MessageBlock): string {
  switch (block.type) {
    case "text":
      return block.billingNotice ? "" : trimmedText(block.text);
    case "code":
      return block.code.trim() && fencedCode(block.code, block.language);
    case "quote":
      return block.text.trim() && block.text.replace(/^/gm, "> ");
    case "heading":
      return (
        block.text.trim() &&
        `${"#".repeat(Math.min(6, Math.max(1, block.level ?? 2)))} ${block.text}`
      );
    case "list":
      return block.items
        .map((item, index) => `${block.ordered ? `${index + 1}.` : "-"} ${item}`)
        .join("\n");
    case "table": {
      const { headers, rows } = block;
      if (headers.length === 0) return "";
      return [headers, headers.map(() => "---"), ...rows].map(tableRow).join("\n");
    }
    default:
      return "";
  }
}

const signs = { up: "+", down: "−", flat: "" };

/** What an arrow beside a change says. The change may have the sign already. */
export const signOf = (trend: keyof typeof signs, deltaPct: number): string =>
  deltaPct > 0 ? signs[trend] : "";

/** What copies leave out, for people who don't see it. How an answer came about is no part of it. */
function figureInWords(block: MessageBlock): string {
  switch (block.type) {
    case "metric":
      return block.items
        .map(({ label, value, trend, deltaPct }) => {
          const change =
            trend && typeof deltaPct === "number" && `${signOf(trend, deltaPct)}${deltaPct}%`;
          return `${label}: ${[value, change].filter(Boolean).join(", ")}.`;
        })
        .join("\n");
    case "chart": {
      const { label, valueLabel, data, labels } = block;
      const bars = labels?.map((name, index) => `${name} ${data[index]}`) ?? [];
      return [label, valueLabel, bars.join(", ")].filter(Boolean).join(": ");
    }
    case "diff":
      return block.lines.map(({ text }) => text).join("\n");
    case "approval":
      return [block.title, block.rationale].filter(Boolean).join("\n");
    case "citation":
      return block.sources.map(({ title }) => title).join("\n");
    case "image":
      return [block.alt, block.caption].filter(Boolean).join("\n");
    default:
      return "";
  }
}

type Message = Pick<ChatMessage, "blocks">;

function joinedBlocks(textOf: (block: MessageBlock) => string): (message: Message) => string {
  /** A block that can't be drawn has no text either; its row says what is wrong. */
  const textOfDrawn = (block: MessageBlock) => {
    try {
      return textOf(block);
    } catch {
      return "";
    }
  };
  const joined = oncePer((blocks: readonly MessageBlock[]) =>
    blocks.map(textOfDrawn).filter(Boolean).join("\n\n"),
  );
  return ({ blocks }) => joined(blocks);
}

export const messageToMarkdown = joinedBlocks(blockToMarkdown);
export const messageAsHeard = joinedBlocks(
  (block) => blockToMarkdown(block) || figureInWords(block),
);
