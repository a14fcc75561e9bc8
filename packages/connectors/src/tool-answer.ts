// What a tool gave back: text to read, and files to keep.

import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { unescaped } from "@orvane/protocol/unescaped";
import { harmlessText } from "./plain-text.ts";

const LONGEST_TEXT = 100_000;
const MOST_FILES = 10;

export interface AnswerFile {
  readonly name: string;
  readonly mimeType: string;
  readonly bytes: Uint8Array;
}

export interface ToolAnswer {
  /** The tool itself says that it failed. */
  readonly isError: boolean;
  readonly text: string;
  readonly files: readonly AnswerFile[];
}

/**
 * Sorts the parts in their order into texts and files. The length limit applies to the joined
 * text, not to each part, and a missing isError counts as false.
 */
export function readAnswer({ content, structuredContent, isError }: CallToolResult): ToolAnswer {
  const texts: string[] = [];
  const files: AnswerFile[] = [];
  // An undefined name falls back to the default, which counts the files kept so far: the first
  // one, as image/jpeg, becomes file-1.jpg.
  const keep = (mimeType: string, data: string, name = `file-${files.length + 1}`) => {
    // Files beyond the tenth are dropped without a word; texts go on being collected.
    if (files.length === MOST_FILES) return;
    // A type with parameters, or an empty one, doesn't match and becomes application/octet-stream.
    const kind = /^[\w.+-]+\/[\w.+-]+$/.test(mimeType) ? mimeType : "application/octet-stream";
    // Only the word characters after the slash count, so image/svg+xml gives "svg".
    const ending = /^(?:image|audio)\/(\w+)/.exec(kind)?.[1];
    const hasEnding = /\.\w+$/.test(name);
    files.push({
      name: ending && !hasEnding ? `${name}.${ending === "jpeg" ? "jpg" : ending}` : name,
      mimeType: kind,
      bytes: Buffer.from(data, "base64"),
    });
  };
  for (const part of content) {
    switch (part.type) {
      case "text":
        texts.push(part.text);
        break;
      case "image":
      case "audio":
        keep(part.mimeType, part.data);
        break;
      case "resource_link":
        texts.push(`${part.name}: ${part.uri}`);
        break;
      case "resource":
        if ("text" in part.resource) texts.push(part.resource.text);
        else keep(part.resource.mimeType ?? "", part.resource.blob, nameOf(part.resource.uri));
        break;
    }
  }
  // Servers repeat structured content as text for those who read only that.
  if (texts.length === 0 && structuredContent)
    texts.push(JSON.stringify(structuredContent, null, 2));
  return { isError: isError === true, text: harmlessText(texts.join("\n\n"), LONGEST_TEXT), files };
}

function nameOf(uri: string): string | undefined {
  const last = uri.split(/[?#]/, 1)[0]?.split("/").at(-1) ?? "";
  const name = unescaped(last).replace(/[^\p{L}\p{M}\p{N}\w .()-]/gu, "");
  // The end tells what kind of file it is.
  return [...name.trim()].slice(-100).join("") || undefined;
}
