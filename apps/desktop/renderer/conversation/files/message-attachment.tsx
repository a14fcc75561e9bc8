/*
 * Draws one file of a message and passes clicks on it to the callbacks of the message rows. The
 * kind is worked out from name and type first and decides the form: a picture becomes a button
 * around a lazily loaded image, anything else a row with a label and a download button. Without an
 * address there is only the label, since nothing could be opened or fetched. The callbacks receive
 * a copy of the file that carries the converted address and the kind.
 */
import { Download, File, FileImage, FileVideo } from "lucide-react";
import { toMediaUrl } from "../../data/media-url.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import type { MessageRowCallbacks, RowFile } from "../rows/row-callbacks.ts";
import { fileKindOf } from "./kinds.ts";
import { extensionOf } from "./names.ts";

const icons = { image: FileImage, video: FileVideo, file: File };

interface MessageAttachmentProps {
  /**
   * The address is optional here although RowFile has one, so a file can be drawn before it can be
   * opened.
   */
  readonly file: Omit<RowFile, "url"> & { readonly url?: string };
  readonly rows: Pick<MessageRowCallbacks, "onOpenFile" | "onDownloadFile">;
}

/** A file in a message: a picture is shown, any other is named. */
export function MessageAttachment({ file, rows }: MessageAttachmentProps) {
  const { t } = useI18n();
  const kind = fileKindOf(file.name, file.mimeType);
  const { url } = file;
  // An empty address counts as none.
  if (!url) return <FileLabel kind={kind} file={file} />;
  const opened: RowFile = { ...file, url: toMediaUrl(url), kind };
  if (kind === "image") {
    return (
      <button
        type="button"
        aria-label={file.name}
        onClick={() => rows.onOpenFile(opened)}
        className="block w-fit max-w-full overflow-hidden rounded-xl border"
      >
        <img
          src={opened.url}
          alt={file.name}
          loading="lazy"
          className="max-h-80 max-w-full object-contain"
        />
      </button>
    );
  }
  // Opening and downloading are two buttons side by side, because HTML doesn't allow one button
  // inside another.
  return (
    <div className="flex w-72 max-w-full items-center rounded-xl border bg-card">
      <button
        type="button"
        onClick={() => rows.onOpenFile(opened)}
        className="min-w-0 grow rounded-l-xl text-left hover:bg-muted/60"
      >
        <FileLabel kind={kind} file={file} />
      </button>
      <TooltipHint content={t("settings.threads.attachment_download")}>
        <button
          type="button"
          aria-label={t("settings.threads.attachment_download")}
          onClick={() => rows.onDownloadFile(opened)}
          className="mr-2 flex size-8 shrink-0 items-center justify-center rounded-lg text-muted-foreground hover:bg-accent"
        >
          <Download className="size-4" />
        </button>
      </TooltipHint>
    </div>
  );
}

function FileLabel({
  kind,
  file,
}: {
  readonly kind: keyof typeof icons;
  readonly file: Pick<RowFile, "name" | "size">;
}) {
  // The line under the name leaves out whatever is empty, so no dot stands alone: "report.pdf"
  // with the size "2 MB" reads "PDF · 2 MB", and a name without an ending shows just the size.
  const Icon = icons[kind];
  return (
    <span className="flex items-center gap-2.5 p-2.5">
      <span className="flex size-9 shrink-0 items-center justify-center rounded-lg bg-primary-soft text-link">
        <Icon className="size-4.5" />
      </span>
      <span className="min-w-0">
        <span className="block truncate font-medium text-ui">{file.name}</span>
        <span className="block text-muted-foreground text-xs">
          {[extensionOf(file.name).toUpperCase(), file.size].filter(Boolean).join(" · ")}
        </span>
      </span>
    </span>
  );
}
