// The pieces of Markdown that texts of all documents are written with.

export function escapeMarkdown(text: string): string {
  return text.replace(/[\\`*_[\]<>|#]/g, "\\$&");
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
  const words = escapeMarkdown(description.replace(/\s+/g, " ").trim());
  return words === "" ? `[${kind}]` : `[${kind}: ${words}]`;
}
