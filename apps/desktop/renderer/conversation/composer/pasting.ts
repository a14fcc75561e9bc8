import { cutText } from "@orvane/protocol/cut-text";
import { ATTACHMENT_LIMIT } from "@orvane/protocol/records/drafts";
import type { ClipboardEvent } from "react";
import { useToast } from "../../design/toast.tsx";
import { writeInto } from "../../design/typing-undo.ts";
import { useI18n } from "../../i18n/provider.tsx";
import type { DraftFile } from "./chosen-files.ts";
import { type DraftContent, emptyContent } from "./draft-content.ts";
import { useWithoutFolders } from "./folders.ts";
import { filesFromClipboard, isLongPastedText, nextPastedTextName } from "./pasted-files.ts";
import type { StageFiles } from "./staging.ts";

/** Office programs so end a line within a title or a paragraph. A text field shows them as boxes. */
const foreignLineEnds = /[\v\f\u2028\u2029]/g;

/** Pasted files are attached, and so are texts too long to be read in a composer. */
export function usePasting(
  files: readonly DraftFile[],
  stageFiles: StageFiles,
  /** Words that couldn't be attached. */
  takeBack: (content: DraftContent) => void,
) {
  const { t } = useI18n();
  const toast = useToast();
  const withoutFolders = useWithoutFolders();
  /** False where it is a text for the composer. */
  const attach = (data: DataTransfer): boolean => {
    const taken = new Set(files.map(({ name }) => name));
    const pastedFiles = filesFromClipboard(data, taken);
    if (pastedFiles.length > 0) {
      stageFiles(withoutFolders(data, pastedFiles));
      return true;
    }
    const pasted = data.getData("text/plain");
    if (!isLongPastedText(pasted) || files.length >= ATTACHMENT_LIMIT) return false;
    const name = nextPastedTextName(taken);
    const firstLine = pasted.split("\n").find((line) => line.trim() !== "");
    const snippet = firstLine === undefined ? name : cutText(firstLine.trim(), 120);
    toast.message(t("settings.threads.paste_as_file"));
    const file = new File([pasted], name, { type: "text/plain" });
    const text = pasted.replace(foreignLineEnds, "\n");
    stageFiles([file], new Map([[name, snippet]]), () => takeBack({ ...emptyContent, text }));
    return true;
  };
  return (event: ClipboardEvent<HTMLTextAreaElement>) => {
    const pasted = event.clipboardData.getData("text/plain");
    const lines = pasted.replace(foreignLineEnds, "\n");
    const isAttached = attach(event.clipboardData);
    if (!isAttached && lines === pasted) return;
    event.preventDefault();
    if (!isAttached) writeInto(event.currentTarget, lines);
  };
}
