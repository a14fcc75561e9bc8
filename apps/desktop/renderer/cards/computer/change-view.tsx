/*
 * Draws the preview of a file change and the line under the title that sums it up. ApprovalPreview
 * sets the frame and hands the model to Lines, which picks diff rows or blocks of text by its
 * mode. Whether it is expanded is decided by the caller; here that only selects the full or the
 * shortened form of the same model. Long stretches of text are joined into single elements, since
 * a file may have thousands of lines and an element for each would slow the page.
 */
import { mergeClassNames } from "../../design/class-names.ts";
import type { NamespacedText } from "../../i18n/provider.tsx";
import { isolateNames } from "../../i18n/right-to-left.ts";
import { showGaps } from "../visible-gaps.ts";
import type { ApprovalPreviewModel, DiffItem } from "./change-preview.ts";
import { gapWords, LongBox } from "./long-box.tsx";
import type { DisplayPath } from "./path-text.ts";

/** Where the file is, and how much of it changes. */
export function approvalSubtitle(
  text: NamespacedText<"settings.computers.approval">,
  { dirPath }: DisplayPath,
  preview?: ApprovalPreviewModel,
): string {
  const facts = preview ? changeFacts(text, preview) : [];
  // Empty parts are dropped, so an edit that only adds lines shows the folder and one count, with
  // no separator for the missing one.
  return [isolateNames(dirPath), ...facts].filter((part) => part !== "").join(" · ");
}

function changeFacts(
  text: NamespacedText<"settings.computers.approval">,
  preview: ApprovalPreviewModel,
): string[] {
  if (preview.mode === "write") return [text("stat_lines_total", { count: preview.lines.length })];
  if (preview.mode === "fallback" && preview.reason === "whitespace")
    return [text("stat_whitespace")];
  // A "too_long" preview was never matched line by line, so its counts are the whole texts: 250
  // old and 151 new lines read as 250 removed and 151 added.
  const [removed, added] =
    preview.mode === "diff"
      ? [preview.removedCount, preview.addedCount]
      : [preview.oldLines.length, preview.newLines.length];
  return [
    removed > 0 ? text("stat_removed", { count: removed }) : "",
    added > 0 ? text("stat_added", { count: added }) : "",
  ];
}

interface ApprovalPreviewProps {
  readonly preview: ApprovalPreviewModel;
  readonly expanded: boolean;
  readonly fullPath: string;
  readonly text: NamespacedText<"settings.computers.approval">;
}

export function ApprovalPreview({ preview, expanded, fullPath, text }: ApprovalPreviewProps) {
  // Blanks may be all that changes, also in prose.
  return (
    <div
      className={mergeClassNames(
        "overflow-hidden whitespace-pre-wrap rounded-lg border bg-muted/40",
        preview.useMonospace && "font-mono text-xs",
      )}
    >
      <LongBox text={text} className="max-h-72 break-words py-1.5">
        <Lines preview={preview} expanded={expanded} text={text} />
      </LongBox>
      {expanded && fullPath && (
        <p className="break-all border-t px-3 py-1.5 font-sans text-muted-foreground text-xs">
          {text("full_path", { path: isolateNames(fullPath) })}
        </p>
      )}
    </div>
  );
}

function Lines({ preview, expanded, text }: Omit<ApprovalPreviewProps, "fullPath">) {
  if (preview.mode === "diff") {
    // Only the full list needs joining; the collapsed one has a handful of items at most.
    const items = expanded ? withJoinedContext(preview.fullItems) : preview.collapsedItems;
    // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
    return items.map((item, index) => <DiffRow key={index} item={item} text={text} />);
  }
  // Infinity works for both uses in FirstLines: the slice takes every line, and the number of
  // hidden ones comes out as 0.
  const shown = expanded ? Number.POSITIVE_INFINITY : preview.shownLines;
  if (preview.mode === "write")
    return <FirstLines lines={preview.lines} shown={shown} text={text} />;
  return (
    <>
      <p className="px-3 font-sans text-muted-foreground text-xs">{text("old_text")}</p>
      <FirstLines lines={preview.oldLines} shown={shown} text={text} type="remove" />
      <p className="mt-1.5 px-3 font-sans text-muted-foreground text-xs">{text("new_text")}</p>
      <FirstLines lines={preview.newLines} shown={shown} text={text} type="add" />
    </>
  );
}

/** A file may have thousands of lines that stay: those in a row become one element. */
function withJoinedContext(items: readonly DiffItem[]): readonly DiffItem[] {
  const joined: DiffItem[] = [];
  let context: string[] = [];
  // Closes the current run of context as one item with line breaks in it, which the frame's
  // `whitespace-pre-wrap` keeps visible. It does nothing for an empty run, so changes that follow
  // each other add no blank item.
  const endContext = () => {
    if (context.length > 0) joined.push({ type: "context", text: context.join("\n") });
    context = [];
  };
  for (const item of items) {
    if (item.type === "context") context.push(item.text);
    else {
      endContext();
      joined.push(item);
    }
  }
  // Context after the last change has no change behind it to close it, and would be lost without
  // this call.
  endContext();
  return joined;
}

interface FirstLinesProps {
  readonly lines: readonly string[];
  readonly shown: number;
  readonly text: NamespacedText<"settings.computers.approval">;
  readonly type?: "remove" | "add";
}

/**
 * All lines stand in one box, however many they are: an element for each would hold up the
 * page.
 */
function FirstLines({ lines, shown, text, type }: FirstLinesProps) {
  // The floor of 0 covers texts shorter than the preview: 4 lines with 6 allowed hide none, 250
  // hide 244.
  const hidden = Math.max(0, lines.length - shown);
  const { mark, look } = type ? rows[type] : { mark: "", look: "" };
  const gaps = gapWords(text);
  // The marks go in after showGaps, so it sees only the file's own text and not the blank in "- ".
  // With the `m` flag the empty match at each line start gives empty lines their mark too.
  const box = showGaps(lines.slice(0, shown).join("\n"), gaps).replace(/^/gm, mark);
  return (
    <>
      {lines.length > 0 && <div className={mergeClassNames("min-h-[1lh] px-3", look)}>{box}</div>}
      {hidden > 0 && (
        <p className="px-3 font-sans text-muted-foreground text-xs">
          {text("write_more_lines", { count: hidden })}
        </p>
      )}
    </>
  );
}

/**
 * Shared by single diff rows and whole blocks, so old and new text look the same in either mode.
 */
const rows = {
  remove: { mark: "- ", look: "bg-destructive-soft text-destructive" },
  add: { mark: "+ ", look: "bg-success-soft text-success" },
  context: { mark: "", look: "text-muted-foreground" },
};

interface DiffRowProps {
  readonly item: DiffItem;
  readonly text: NamespacedText<"settings.computers.approval">;
}

function DiffRow({ item, text }: DiffRowProps) {
  const gaps = gapWords(text);
  // Only folds and the closing "more" have a count, and this check also narrows the item to a real
  // line for the code below.
  if ("count" in item) {
    const key = item.type === "fold" ? "diff_omitted_lines" : "diff_more_lines";
    return (
      <div className="px-3 font-sans text-faint-foreground text-xs">
        ⋯ {text(key, { count: item.count })}
      </div>
    );
  }
  const { mark, look } = rows[item.type];
  // The minimum height of one line keeps an empty context line, which has neither mark nor text,
  // from collapsing to nothing.
  return (
    <div className={mergeClassNames("min-h-[1lh] px-3", look)}>
      {mark}
      {showGaps(item.text, gaps)}
    </div>
  );
}
