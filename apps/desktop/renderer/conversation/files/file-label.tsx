// What chips and cards have in common: how they name a file, and their small buttons.

import { Download } from "lucide-react";
import type { ReactNode } from "react";
import { middleEllipsis } from "../../design/files/names.ts";
import { formatFileSize } from "../../design/files/sizes.ts";
import { HintedButton, hoverButton } from "../../design/icon-button.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** "PDF · 1.2 MB". A label of the size counts only when it holds a number. */
export function useFileSummary(): (
  extLabel: string,
  sizeBytes?: number,
  sizeLabel?: string,
) => string {
  const { formatNumber } = useI18n();
  return (extLabel, sizeBytes, sizeLabel = "") => {
    // The bytes come before the label. Without them, "PDF" with the label "3 MB" gives "PDF · 3
    // MB", while an empty label leaves "PDF" alone.
    const size = formatFileSize(sizeBytes, formatNumber) ?? (/\d/.test(sizeLabel) && sizeLabel);
    return size ? `${extLabel} · ${size}` : extLabel;
  };
}

interface FileLabelProps {
  readonly name: string;
  /**
   * The length handed to middleEllipsis. A name that is still too wide for its place is cut at the
   * end by the styles.
   */
  readonly max: number;
  readonly summary: string;
}

/**
 * Made of spans, because it is put inside a button, where HTML allows no div.
 */
export function FileLabel({ name, max, summary }: FileLabelProps) {
  return (
    <span className="min-w-0 grow text-left">
      <span className="block truncate font-medium text-ui">{middleEllipsis(name, max)}</span>
      <span className="block truncate text-muted-foreground text-xs">{summary}</span>
    </span>
  );
}

interface FileActionProps {
  readonly label: string;
  readonly onClick: () => void;
  readonly children: ReactNode;
}

export function FileAction({ onClick, ...props }: FileActionProps) {
  return (
    <HintedButton
      {...props}
      onClick={(event) => {
        // Keeps the click from also reaching an element around the button that listens for clicks.
        // The handler gets no event and couldn't do this itself.
        event.stopPropagation();
        onClick();
      }}
      className={`${hoverButton} shrink-0`}
    />
  );
}

/**
 * Without a handler nothing is drawn, so chips can pass on an optional onDownload without checking
 * it first.
 */
export function DownloadAction({ onClick }: { readonly onClick: (() => void) | undefined }) {
  const { t } = useI18n();
  return (
    onClick && (
      <FileAction label={t("settings.threads.attachment_download")} onClick={onClick}>
        <Download />
      </FileAction>
    )
  );
}
