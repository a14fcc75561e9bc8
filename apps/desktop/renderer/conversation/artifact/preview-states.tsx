// What a preview shows while there is nothing to show.

import { AWAITS_VIEW } from "@orvane/protocol/bridge";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useEffect } from "react";
import { useOnReconnect } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { FileKindIcon } from "../../design/files/kind-icon.tsx";
import { fileTypeInfo } from "../../design/files/kinds.ts";
import { Spinner } from "../../design/message-status.tsx";
import { say } from "../../design/spoken.ts";
import { EmptyState } from "../../design/states.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useFilePreviewTracker } from "../files/preview-telemetry.ts";

/**
 * Draws what stands in a file's place while it loads or can't be shown, and a line of news above a
 * file. UnsupportedPreview parts the reasons: the passing ones get a view that can try again, the
 * others one that explains and, where there is a file to open, offers other ways to it. The views
 * keep no state; the callers own the callbacks and decide when to switch between them.
 */
export const centered =
  "flex min-h-0 grow flex-col items-center justify-center gap-2 p-8 text-center";

interface LoadingStateProps {
  readonly label: string;
  readonly spinner?: boolean;
  /** Who shows the file in this place, if a view does. What is typed meanwhile is meant for it. */
  readonly awaits?: "viewer" | "browser" | undefined;
}

/**
 * The attribute is set only when awaits is given, since spreading undefined adds nothing.
 */
export function LoadingState({ label, spinner = true, awaits }: LoadingStateProps) {
  return (
    <div
      role="status"
      {...(awaits && { [AWAITS_VIEW]: awaits })}
      className={`${centered} text-muted-foreground`}
    >
      {spinner && <Spinner size={20} />}
      {label}
    </div>
  );
}

/** Ways to have a file after all. */
export interface FileExits {
  readonly onOpenDefaultApp: () => void;
  /** The file may have to come from far away first. */
  readonly isOpeningApp?: boolean;
  readonly onSaveAs: () => void;
  /**
   * Used for the passing reasons only: FileElsewhere never calls it.
   */
  readonly onRetry: () => void;
}

/** Another time the file may come. */
type PassingReason = "offline" | "failed";
export type MissingReason =
  "too_large" | "unsupported" | "no_3d" | "missing" | "empty" | PassingReason;

interface UnsupportedPreviewProps extends FileExits {
  readonly file: AttachmentOpenRequest;
  readonly reason: MissingReason;
}

/**
 * The comparison also narrows the type, so a new PassingReason has to be added to it, or the
 * compiler refuses the reason that goes to FileElsewhere. For the same need reason is passed again
 * after the spread, whose own reason has the wider type.
 */
export function UnsupportedPreview(props: UnsupportedPreviewProps) {
  const { reason } = props;
  return reason === "offline" || reason === "failed" ? (
    <LaterPreview reason={reason} onRetry={props.onRetry} />
  ) : (
    <FileElsewhere {...props} reason={reason} />
  );
}

interface LaterPreviewProps extends Pick<FileExits, "onRetry"> {
  readonly reason: PassingReason;
}

function LaterPreview({ reason, onRetry }: LaterPreviewProps) {
  // The button and the hook share one callback, for "failed" as well as "offline", so onRetry must
  // bear being called without a click.
  useOnReconnect(onRetry);
  return <EmptyState kind={reason} compact onRetry={onRetry} className="min-h-0 grow" />;
}

interface FileElsewhereProps extends UnsupportedPreviewProps {
  readonly reason: Exclude<MissingReason, PassingReason>;
}

function FileElsewhere({
  file: { name, url, mimeType },
  reason,
  onOpenDefaultApp,
  isOpeningApp = false,
  onSaveAs,
}: FileElsewhereProps) {
  const { t } = useI18n();
  const tracker = useFilePreviewTracker();
  // Depends on the tracker alone: another reason in the same mounted view is not reported again.
  // Whatever the reason was, the report says "unsupported".
  useEffect(() => tracker?.failed("render", "unsupported"), [tracker]);
  const { iconKind, tileClass } = fileTypeInfo(name, url, mimeType);
  // Only these four kinds take the colours of their tile; the others stay grey.
  const isColoured = ["pdf", "doc", "sheet", "slides"].includes(iconKind);
  // For "missing" and "empty" the reason itself is the heading and there are no buttons. The other
  // reasons stand as a paragraph under a common heading, with both ways out below.
  return (
    <div className={centered}>
      <span
        className={mergeClassNames(
          "flex size-18 items-center justify-center rounded-2xl",
          isColoured ? tileClass : "bg-muted text-muted-foreground",
        )}
      >
        <FileKindIcon kind={iconKind} className="size-8" />
      </span>
      {reason === "missing" || reason === "empty" ? (
        <h2 className="mt-2 font-medium text-sm">{t(`desktop.preview.fallback_${reason}`)}</h2>
      ) : (
        <>
          <h2 className="mt-2 font-medium text-sm">{t("desktop.preview.fallback_title")}</h2>
          <p className="max-w-xs text-muted-foreground">
            {t(`desktop.preview.fallback_${reason}`)}
          </p>
          <div className="mt-2 flex gap-2">
            <Button loading={isOpeningApp} onClick={onOpenDefaultApp}>
              {t("desktop.preview.open_default_app")}
            </Button>
            <Button variant="outline" onClick={onSaveAs}>
              {t("desktop.preview.save_as")}
            </Button>
          </div>
        </>
      )}
    </div>
  );
}

interface PreviewNewsProps {
  readonly text: string;
  readonly action: string;
  readonly onAct: () => void;
}

/** Stands above the file, and is told to those who don't see it. */
export function PreviewNews({ text, action, onAct }: PreviewNewsProps) {
  // Keyed on the text, so drawing the same news again doesn't repeat it aloud, while a changed
  // text is told.
  useEffect(() => say(text), [text]);
  return (
    <p className="flex shrink-0 items-center gap-3 border-b bg-muted px-4 py-1.5 text-ui">
      {text}
      <Button size="sm" variant="outline" className="shrink-0" onClick={onAct}>
        {action}
      </Button>
    </p>
  );
}
