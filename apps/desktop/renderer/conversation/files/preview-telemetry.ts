// How previews fare: each records at most that it was opened, and one outcome. Only
// the sort of file is told, never its name or address.

import { officeEndings } from "@orvane/protocol/office-endings";
import { createContext, useContext, useEffect, useMemo, useRef } from "react";
import { useAnalyticsEvent } from "../../data/screens.ts";

interface FileType {
  readonly format: string;
  readonly kind: string;
}

/**
 * Filled once when the module loads, with one entry for each ending in lower case.
 */
const types = new Map<string, FileType>();
// An ending that stood in two rows would keep the later one, because set overwrites.
for (const [format, kind, extensions] of [
  ["audio", "audio", "mp3 m4a aac wav aif aiff caf ogg oga opus flac amr 3ga"],
  ["video", "video", "mp4 m4v webm 3gp mkv mov"],
  ["image", "image", "png jpg jpeg gif webp heic heif bmp svg"],
  ["pdf", "pdf", "pdf"],
  ["markdown", "markdown", "md markdown mdown mkd"],
  ["text", "text", "txt log"],
  [
    "text",
    "code",
    "json xml yaml yml toml ini css js ts tsx jsx py kt java swift go rs rb sh sql c h cpp m",
  ],
  ["text", "html", "html htm"],
  ["text", "table", "csv tsv"],
  ["document", "document", officeEndings.docx.join(" ")],
  ["spreadsheet", "spreadsheet", officeEndings.xlsx.join(" ")],
  ["slides", "slides", officeEndings.pptx.join(" ")],
  ["other", "model_3d", "glb gltf stl usdz"],
  ["other", "archive", "zip gz tgz tar rar 7z"],
] as const)
  for (const extension of extensions.split(" ")) types.set(extension, { format, kind });

function endingOf(name: string): string | undefined {
  // An ending has 1 to 10 characters without spaces or points, so "notes.final draft" has none.
  return /\.([^\s.]{1,10})$/.exec(name)?.[1]?.toLowerCase();
}

export function fileTypeOfName(name: string, url: string): FileType {
  // The query and fragment are cut off before the last part of the path is taken:
  // "/files/Report.PDF?x=1" gives "Report.PDF", and from that "pdf".
  const segment = url.split(/[?#]/, 1)[0]?.split("/").at(-1) ?? "";
  // The name comes first; the address helps only when the name has no ending.
  const ending = endingOf(name) ?? endingOf(segment);
  if (ending === undefined) return { format: "other", kind: "no_extension" };
  return types.get(ending) ?? { format: "other", kind: "other" };
}

type RecordEvent = (event: string, properties: Readonly<Record<string, unknown>>) => void;
type Stage = "download" | "render";
type Reason =
  | "network"
  | "unauthorized"
  | "rate_limited"
  | "server_error"
  | "client_error"
  | "render_error"
  | "unsupported";

/**
 * Moves from opened to one outcome. The three flags are separate because closing can be undone by
 * opening again, while the opened event and the outcome are recorded once for good.
 */
export class FilePreviewTracker {
  /**
   * The time is counted from the making of the tracker and not from the call to open.
   */
  readonly #since = performance.now();
  #opened = false;
  #done = false;
  #closed = false;

  readonly #record: RecordEvent;
  readonly #props: FileType;

  constructor(record: RecordEvent, props: FileType) {
    this.#record = record;
    this.#props = props;
  }

  open(): void {
    // An effect that runs again on the same tracker lifts the closing without recording a second
    // opening.
    this.#closed = false;
    if (this.#opened) return;
    this.#opened = true;
    this.#record("file_preview_opened", { ...this.#props });
  }

  /** What comes later is not counted. */
  close(): void {
    this.#closed = true;
  }

  loaded(): void {
    this.#finish("file_preview_loaded", {});
  }

  failed(stage: Stage, reason: Reason): void {
    this.#finish("file_preview_failed", { stage, reason });
  }

  #finish(event: string, more: Readonly<Record<string, unknown>>): void {
    // The first outcome wins: a film that could play and fails later stays recorded as loaded.
    if (this.#done || this.#closed) return;
    // An outcome may come before anything called open, so the opening is recorded first and no
    // outcome stands without one.
    this.open();
    this.#done = true;
    const ms = Math.floor(performance.now() - this.#since);
    this.#record(event, { ...this.#props, ms, ...more });
  }
}

export function useFilePreviewTelemetry(
  name: string,
  url: string,
  enabled = true,
): FilePreviewTracker {
  const record = useAnalyticsEvent();
  // The name is read through a ref, so a rename neither makes a new tracker nor records another
  // opening. A new address does both.
  const latestName = useRef(name);
  latestName.current = name;
  const tracker = useMemo(
    () => new FilePreviewTracker(record, fileTypeOfName(latestName.current, url)),
    [record, url],
  );
  // While not enabled nothing is opened or closed here, but an outcome reported to the tracker
  // still counts.
  useEffect(() => {
    if (!enabled) return undefined;
    tracker.open();
    return () => tracker.close();
  }, [tracker, enabled]);
  return tracker;
}

export const FilePreviewTrackerContext = createContext<FilePreviewTracker | null>(null);

/**
 * Null outside a provider, which the two report functions below accept.
 */
export function useFilePreviewTracker(): FilePreviewTracker | null {
  return useContext(FilePreviewTrackerContext);
}

/**
 * Status 0, also the default, stands for no answer at all. 401 and 429 are picked out before the
 * ranges, so 404 gives "client_error" and 503 gives "server_error".
 */
export function httpFailureKind(status = 0): Reason {
  if (status === 0) return "network";
  if (status === 401) return "unauthorized";
  if (status === 429) return "rate_limited";
  return status >= 500 ? "server_error" : "client_error";
}

/**
 * A missing error or an aborted load falls to the default and records nothing, which leaves the
 * tracker free for a later outcome.
 */
export function reportMediaError(tracker: FilePreviewTracker | null, error: MediaError | null) {
  switch (error?.code) {
    case MediaError.MEDIA_ERR_NETWORK:
      return tracker?.failed("download", "network");
    case MediaError.MEDIA_ERR_DECODE:
      return tracker?.failed("render", "render_error");
    case MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED:
      return tracker?.failed("render", "unsupported");
    default:
      return undefined;
  }
}

export interface PreviewFetchFailure {
  readonly tooLarge?: boolean;
  readonly status?: number;
}

export function reportPreviewFetchFailure(
  tracker: FilePreviewTracker | null,
  { tooLarge = false, status = 0 }: PreviewFetchFailure,
): void {
  // A 2xx status means the bytes did come, so the trouble lies in showing them and not in the
  // download. Too large counts the same way whatever the status, and an empty failure ends as
  // "network".
  const hasCome = status >= 200 && status < 300;
  if (tooLarge || hasCome) tracker?.failed("render", "unsupported");
  else tracker?.failed("download", httpFailureKind(status));
}
