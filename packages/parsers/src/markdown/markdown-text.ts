// The pieces of Markdown that texts of all documents are written with.

export function escapeMarkdown(text: string): string {
  return text.replace(/[\\`*_[\]<>|#]/g, "\\$&");
}

/** Ten to the sixth would read as 106. */
export function raisedText(written: string, side: "raised" | "lowered" | undefined): string {
  if (side === undefined || written.trim() === "") return written;
  const tag = side === "raised" ? "sup" : "sub";
  return `<${tag}>${written}</${tag}>`;
}

/** Line breaks would end a heading or the row of a table. */
export function markdownLine(text: string): string {
  return escapeMarkdown(text.replace(/\s+/g, " ").trim());
}

export function markdownLink(text: string, address: string): string {
  return `[${escapeMarkdown(text)}](<${address}>)`;
}

/** The first row is the head, since Markdown knows no table without one. */
export function markdownTable(rows: readonly (readonly string[])[], columnCount: number): string {
  const lines = rows.map((cells) => `| ${cells.join(" | ")} |`);
  return [...lines.slice(0, 1), `|${" --- |".repeat(columnCount)}`, ...lines.slice(1)].join("\n");
}

/** Nobody who reads words alone sees it, but it can be asked for. */
export function pictureText(description = "", kind = "picture"): string {
  const words = markdownLine(description);
  return words === "" ? `[${kind}]` : `[${kind}: ${words}]`;
}
