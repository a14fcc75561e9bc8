/*
 * Draws a file as a chip: one wide button that opens it, with icon, name and summary, and small
 * actions over its right edge. Which callbacks are given decides what is offered. Without onOpen
 * the wide button is disabled, and without the other two the actions are left out. They lie beside
 * the button and not in it, because HTML allows no button inside another.
 */
import { FolderOpen } from "lucide-react";
import { mergeClassNames } from "../../design/class-names.ts";
import { FileKindIcon } from "../../design/files/kind-icon.tsx";
import { fileTypeInfo } from "../../design/files/kinds.ts";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useOpenAhead } from "../artifact/document-content.ts";
import { dragOut } from "./drag-out.ts";
import { DownloadAction, FileAction, FileLabel, useFileSummary } from "./file-label.tsx";
import { revealText } from "./reveal-text.ts";

interface FileChipProps {
  readonly name: string;
  /**
   * Without an address the chip can't be dragged, as dragOut then gives no handlers.
   */
  readonly url?: string | undefined;
  readonly mimeType?: string | undefined;
  readonly sizeBytes?: number | undefined;
  /**
   * Stands in when sizeBytes gives no size to show.
   */
  readonly sizeLabel?: string | undefined;
  /**
   * Disables the wide button and puts a spinner in the place of the icon.
   */
  readonly busy?: boolean;
  readonly onOpen?: (() => void) | undefined;
  readonly onDownload?: (() => void) | undefined;
  readonly onRevealInFinder?: (() => void) | undefined;
  readonly className?: string;
}

/**
 * The actions are transparent, not removed, until the pointer is over the chip or the focus is in
 * them. That way Tab can still reach them.
 */
export function FileChip({
  name,
  url,
  mimeType,
  sizeBytes,
  sizeLabel,
  busy = false,
  onOpen,
  onDownload,
  onRevealInFinder,
  className,
}: FileChipProps) {
  const { t } = useI18n();
  const summaryOf = useFileSummary();
  // A hook has to run on every draw, so it is called without an address too. Its handlers reach
  // the button only when there is something to open.
  const openAhead = useOpenAhead({ name, url: url ?? "" }, sizeBytes);
  const { iconKind, tileClass, extLabel } = fileTypeInfo(name, url, mimeType);
  return (
    <div
      {...dragOut(name, url)}
      data-anchor-block=""
      className={mergeClassNames(
        "group/chip relative flex h-14 w-75 max-w-full rounded-xl border bg-muted/70",
        className,
      )}
    >
      <button
        type="button"
        title={name}
        disabled={!onOpen || busy}
        aria-busy={busy || undefined}
        onClick={onOpen}
        {...(onOpen && openAhead)}
        className="flex min-w-0 grow items-center gap-2.5 rounded-xl px-2.5 enabled:hover:bg-accent/60"
      >
        <span
          className={mergeClassNames(
            "flex size-9 shrink-0 items-center justify-center rounded-lg",
            tileClass,
          )}
        >
          {busy ? <Spinner size={18} /> : <FileKindIcon kind={iconKind} />}
        </span>
        <FileLabel name={name} max={26} summary={summaryOf(extLabel, sizeBytes, sizeLabel)} />
      </button>
      {(onRevealInFinder || onDownload) && (
        <span className="absolute inset-y-0 right-2 flex items-center gap-0.5 opacity-0 focus-within:opacity-100 group-hover/chip:opacity-100 [&>button]:bg-popover [&>button]:shadow-float">
          {onRevealInFinder && (
            <FileAction label={t(revealText)} onClick={onRevealInFinder}>
              <FolderOpen />
            </FileAction>
          )}
          <DownloadAction onClick={onDownload} />
        </span>
      )}
    </div>
  );
}
