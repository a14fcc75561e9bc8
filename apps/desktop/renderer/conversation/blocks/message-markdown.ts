// A message as markdown, for copying and for screen readers.

import type { ChatMessage, MessageBlock } from "@orvane/protocol/records/messages";
import { trimmedText } from "../trimmed-text.ts";

/** The fence is longer than any run of backticks in the code. */
export function fencedCode(code: string, language?: string | null): string {
  let fence = "```";
  for (const [run] of code.matchAll(/`{3,}/g)) if (run.length >= fence.length) fence = `${run}\``;
  return `${fence}${language ?? ""}\n${code}\n${fence}`;
}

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

const known = new WeakMap<readonly MessageBlock[], string>();

export function messageToMarkdown({ blocks }: Pick<ChatMessage, "blocks">): string {
  let markdown = known.get(blocks);
  if (markdown === undefined) {
    markdown = blocks.map(textOfBlock).filter(Boolean).join("\n\n");
    known.set(blocks, markdown);
  }
  return markdown;
}

/** A block that can't be drawn has no text either; its row says what is wrong. */
function textOfBlock(block: MessageBlock): string {
  try {
    return blockToMarkdown(block);
  } catch {
    return "";
  }
}
