import { cutText } from "@orvane/protocol/cut-text";
import { ATTACHMENT_LIMIT } from "@orvane/protocol/records/drafts";
import type { ClipboardEvent } from "react";
import { useToast } from "../../design/toast.tsx";
import { writeInto } from "../../design/typing-undo.ts";
import { useI18n } from "../../i18n/provider.tsx";
import type { DraftFile } from "./chosen-files.ts";
import { useWithoutFolders } from "./folders.ts";
import { filesFromClipboard, isLongPastedText, nextPastedTextName } from "./pasted-files.ts";
import type { StageFiles } from "./staging.ts";

/** Office programs so end a line within a title or a paragraph. A text field shows them as boxes. */
const foreignLineEnds = /[\v\f\u2028\u2029]/g;

/** Pasted files are attached, and so are texts too long to be read in a composer. */
export function usePasting(
  files: readonly DraftFile[],
  stageFiles: StageFiles,
): (event: ClipboardEvent<HTMLTextAreaElement>) => void {
  const { t } = useI18n();
  const toast = useToast();
  const withoutFolders = useWithoutFolders();
  return (event) => {
    const taken = new Set(files.map(({ name }) => name));
    const pastedFiles = filesFromClipboard(event.clipboardData, taken);
    if (pastedFiles.length > 0) {
      event.preventDefault();
      const readable = withoutFolders(event.clipboardData, pastedFiles);
      if (readable.length > 0) void stageFiles(readable);
      return;
    }
    const pasted = event.clipboardData.getData("text/plain");
    if (!isLongPastedText(pasted) || files.length >= ATTACHMENT_LIMIT) {
      const lines = pasted.replace(foreignLineEnds, "\n");
      if (lines === pasted) return;
      event.preventDefault();
      writeInto(event.currentTarget, lines);
      return;
    }
    event.preventDefault();
    const name = nextPastedTextName(taken);
    const firstLine = pasted.split("\n").find((line) => line.trim() !== "");
    const snippet = firstLine === undefined ? name : cutText(firstLine.trim(), 120);
    void stageFiles([new File([pasted], name, { type: "text/plain" })], new Map([[name, snippet]]));
    toast.message(t("settings.threads.paste_as_file"));
  };
}
