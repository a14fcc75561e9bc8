import type { Note } from "@orvane/core/models/word-document";

/** In one line, and without the note's own mark. */
export function noteText({ content }: Pick<Note, "content">): string {
  const paragraphs = content.map((block) => {
    if (block.type !== "paragraph") return "";
    const texts = block.runs.map((run) => (run.type === "text" && !run.noteRef ? run.text : ""));
    return texts.join("").trim();
  });
  return paragraphs.filter(Boolean).join(" ");
}
