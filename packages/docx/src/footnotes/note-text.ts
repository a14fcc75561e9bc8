import type { Note } from "@orvane/core/models/word-document";

/** The note becomes one line, and loses its own mark. */
export function noteText({ content }: Pick<Note, "content">): string {
  const paragraphs = content.map((block) => {
    if (block.type !== "paragraph") return "";
    const texts = block.runs.map((run) => (run.type === "text" && !run.noteRef ? run.text : ""));
    return texts.join("").trim();
  });
  return paragraphs.filter(Boolean).join(" ");
}
