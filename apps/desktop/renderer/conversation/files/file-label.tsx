// What chips and cards have in common: how they name a file, and their small buttons.

import type { ReactElement, ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { middleEllipsis } from "../../design/files/names.ts";
import { formatFileSize } from "../../design/files/sizes.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** "PDF · 1.2 MB". A label of the size counts only when it holds a number. */
export function useFileSummary(): (
  extLabel: string,
  sizeBytes?: number,
  sizeLabel?: string,
) => string {
  const { formatNumber } = useI18n();
  return (extLabel, sizeBytes, sizeLabel = "") => {
    const size = formatFileSize(sizeBytes, formatNumber) ?? (/\d/.test(sizeLabel) && sizeLabel);
    return size ? `${extLabel} · ${size}` : extLabel;
  };
}

interface FileLabelProps {
  readonly name: string;
  readonly max: number;
  readonly summary: string;
}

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
  readonly className?: string;
  readonly children: ReactNode;
}

export function FileAction({ label, onClick, className, children }: FileActionProps): ReactElement {
  return (
    <TooltipHint content={label}>
      <button
        type="button"
        aria-label={label}
        onClick={(event) => {
          event.stopPropagation();
          onClick();
        }}
        className={mergeClassNames(
          "flex size-7 shrink-0 items-center justify-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground [&_svg]:size-4",
          className,
        )}
      >
        {children}
      </button>
    </TooltipHint>
  );
}
