// Files of text: pages run, tables and prose are drawn, and everything can be read
// as it was written.

import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { type KeyboardEvent, useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { pictureAddress } from "../../data/outside-pictures.ts";
import { isHtmlName, isMarkdownName, withMediaMode } from "../../design/files/names.ts";
import { matchesKeyCombo } from "../../design/keys.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { MessageProse } from "../../prose/message-prose.tsx";
import type { MessageProseActions } from "../../prose/prose-context.ts";
import { useOpenAttachment } from "../files/open-attachment.ts";
import { httpFailureKind, useFilePreviewTracker } from "../files/preview-telemetry.ts";
import { useLinkOpener } from "../links/open-link.ts";
import { codeLanguageOf } from "./code-language.ts";
import { CodeViewer } from "./code-viewer.tsx";
import { delimitedKindOf, delimiterOf } from "./delimited.ts";
import { useScrollPlace, useSearched } from "./file-frame.tsx";
import { reasonOf } from "./file-probe.ts";
import { withFactsApart } from "./front-matter.ts";
import { MediaPreview } from "./media-preview.tsx";
import { NativeArtifactPreview } from "./native-view.tsx";
import {
  type FileExits,
  LoadingState,
  type MissingReason,
  PreviewNews,
  UnsupportedPreview,
} from "./preview-states.tsx";
import { ProseSearch } from "./prose-search.ts";
import { DelimitedTablePreview, useDelimitedTable } from "./table-preview.tsx";
import { TextReader } from "./text-reader.ts";

type TextPreview =
  | { readonly status: "loading" }
  | { readonly status: "ok"; readonly text: TextReader }
  | { readonly status: "error"; readonly reason: MissingReason };

const loading: TextPreview = { status: "loading" };

/** So many bytes of a long file are shown while the others are read. */
const START_BYTES = 256 * 1024;

/**
 * Carries the HTTP status to the catch in useTextPreview, where an error of another kind counts as
 * status 0.
 */
class RefusedFile extends Error {
  readonly status: number;

  constructor(status: number) {
    super(`The file was refused with ${status}`);
    this.status = status;
  }
}

/**
 * Asks for the file as text, or for the given range of it. The second try after a 416 goes without
 * a range, so its answer is normally no 206 and isWhole takes it for complete.
 */
async function fetchText(url: string, signal: AbortSignal, range?: string): Promise<Response> {
  const headers = range ? { range } : undefined;
  const response = await fetch(withMediaMode(url, "text"), { signal, ...(headers && { headers }) });
  // An empty file has no start.
  if (response.status === 416) return fetchText(url, signal);
  if (!response.ok) throw new RefusedFile(response.status);
  return response;
}

/**
 * With "bytes 0-262143/1000000" the end plus one is 262,144 and not the size, so more is to come;
 * "bytes 0-99/100" is complete. The start isn't looked at, as the range asked for here begins at
 * 0. A 206 whose size is missing or "*" gives NaN, which equals nothing, and counts as a part.
 */
function isWhole({ status, headers }: Response): boolean {
  const [, end, size] = /-(\d+)\/(\d+)$/.exec(headers.get("content-range") ?? "") ?? [];
  return status !== 206 || Number(end) + 1 === Number(size);
}

interface TextPreviewOptions {
  readonly enabled: boolean;
  /** Whether the start of the file can be shown by itself. */
  readonly showsStart: boolean;
  /**
   * Gets null when a file begins to load and its text once all of it is there, never the start
   * alone.
   */
  readonly onText: (text: string | null) => void;
}

/**
 * Loads the file into a TextReader, in two steps if showsStart is set: the start for a quick view,
 * then all of it. The effect owns the readers and their workers, and starts over when the url, the
 * locale or another dependency changes.
 */
function useTextPreview(
  url: string,
  { enabled, showsStart, onText }: TextPreviewOptions,
): TextPreview {
  const tracker = useFilePreviewTracker();
  const { locale } = useI18n();
  const [preview, setPreview] = useState(loading);
  const tellText = useLatest(onText);
  useEffect(() => {
    if (!enabled) return undefined;
    const stop = new AbortController();
    const { signal } = stop;
    const readers: TextReader[] = [];
    setPreview(loading);
    tellText(null);
    const show = async (response: Response, isStart: boolean) => {
      const text = new TextReader();
      // Listed before the first await, so that the cleanup also ends a worker that is still
      // decoding.
      readers.push(text);
      await text.decode(await response.blob(), locale, isStart);
      if (signal.aborted) return;
      if (readers.length === 1) tracker?.loaded();
      setPreview({ status: "ok", text });
      // Earlier readers go after the new one is handed on. A disposed reader keeps its pieces, but
      // its worker answers no more questions.
      for (const before of readers.slice(0, -1)) before.dispose();
      if (!isStart) tellText(text.whole());
    };
    const read = async () => {
      const range = showsStart ? `bytes=0-${START_BYTES - 1}` : undefined;
      const first = await fetchText(url, signal, range);
      await show(first, !isWhole(first));
      // Asks for the file from its beginning, not for the missing rest, as the new reader decodes
      // it from scratch. A file that fits into the first range needs no second request.
      if (!isWhole(first)) await show(await fetchText(url, signal), false);
    };
    read().catch((error: unknown) => {
      // The cleanup aborts the fetch, which then rejects; that is no failure to show or report.
      if (signal.aborted) return;
      const status = error instanceof RefusedFile ? error.status : 0;
      tracker?.failed("download", httpFailureKind(status));
      setPreview({ status: "error", reason: reasonOf({ status }) });
    });
    return () => {
      stop.abort();
      for (const reader of readers) reader.dispose();
    };
  }, [url, enabled, showsStart, tracker, tellText, locale]);
  return preview;
}

/** What the reader chose about a file of text. */
export interface TextView {
  readonly htmlMode: "run" | "source";
  readonly showSource: boolean;
  readonly wrapLines: boolean;
  /**
   * Serves as the key of the running page, so a new number mounts it again from scratch.
   */
  readonly refreshNonce: number;
}

export interface TextPreviewProps extends FileExits {
  readonly file: AttachmentOpenRequest;
  readonly view: TextView;
  readonly onTextLoaded: (text: string | null) => void;
}

interface TextArtifactPreviewProps extends TextPreviewProps {
  readonly workspaceId: string;
  readonly standaloneWindow: boolean;
  readonly onEscape: () => void;
}

export function TextArtifactPreview(props: TextArtifactPreviewProps) {
  const { file, onTextLoaded } = props;
  const { name } = file;
  // Pages, prose and tables are drawn from their whole text, so these names skip the early start;
  // code and plain text can show it.
  const isDrawnWhole = isHtmlName(name) || isMarkdownName(name) || delimitedKindOf(name);
  const preview = useTextPreview(file.url, {
    enabled: true,
    showsStart: !isDrawnWhole,
    onText: onTextLoaded,
  });
  return preview.status === "ok" ? (
    <LoadedText {...props} text={preview.text} />
  ) : (
    <Waiting preview={preview} {...props} />
  );
}

function Waiting({
  preview,
  ...props
}: TextPreviewProps & { readonly preview: Exclude<TextPreview, { readonly status: "ok" }> }) {
  const { t } = useI18n();
  const { file, view } = props;
  // A page runs in a view of its own.
  const isPage = isHtmlName(file.name) && view.htmlMode === "run";
  useSearched(preview.status === "loading" && !isPage ? "coming" : undefined);
  if (preview.status === "loading")
    return (
      <LoadingState
        label={t("settings.threads.preview_loading")}
        awaits={isPage ? "browser" : undefined}
      />
    );
  return <UnsupportedPreview {...props} reason={preview.reason} />;
}

/** Letters of a page or of prose; more can be read as it was written. */
const MOST_DRAWN = 5 * 1024 * 1024;

/**
 * Picks the view for a text that has been read: a page first, then prose, then a table, and code
 * for what is left. Prose that is too long or wanted as source passes on to the later checks. The
 * hooks run for each kind of file before the first return, since React needs them in the same
 * order on every render.
 */
function LoadedText({
  text,
  view: { htmlMode, showSource, wrapLines, refreshNonce },
  workspaceId,
  standaloneWindow,
  onEscape,
  ...props
}: TextArtifactPreviewProps & { readonly text: TextReader }) {
  const { name } = props.file;
  const openLink = useLinkOpener(workspaceId, standaloneWindow);
  const openImage = useOpenAttachment();
  const markdown = useMemo(() => text.whole(), [text]);
  const isDrawn = text.length <= MOST_DRAWN;
  const delimited = showSource ? undefined : delimitedKindOf(name);
  const table = useDelimitedTable(text, delimited && delimiterOf(delimited, text));
  const code = { label: name, text, wrapLines };
  if (isHtmlName(name)) {
    // A page beyond 5,242,880 letters isn't run, but its source can still be read.
    if (!isDrawn && htmlMode === "run") return <UnsupportedPreview {...props} reason="too_large" />;
    // In source mode the page is passed hidden instead of being left out, so its component stays
    // mounted and keeps its state for the way back.
    return (
      <>
        {isDrawn && (
          <PagePreview
            text={text}
            name={name}
            hidden={htmlMode === "source"}
            refreshNonce={refreshNonce}
            onEscape={onEscape}
          />
        )}
        {htmlMode === "source" && <CodeViewer {...code} language="html" />}
      </>
    );
  }
  if (isMarkdownName(name) && isDrawn && !showSource) {
    return (
      <MarkdownFile
        label={name}
        markdown={markdown}
        currentWorkspaceId={workspaceId}
        onNavigateLink={openLink}
        onOpenImage={openImage}
      />
    );
  }
  // Has to come before the next test: undefined is a table still being read, while another falsy
  // value means there is none and the text is shown as code.
  if (table === undefined) return <ComingTable />;
  if (table) return <DelimitedTablePreview label={name} text={text} table={table} />;
  return <CodeViewer {...code} language={codeLanguageOf(name)} />;
}

interface PagePreviewProps {
  readonly text: TextReader;
  readonly name: string;
  readonly hidden: boolean;
  readonly refreshNonce: number;
  readonly onEscape: () => void;
}

/** A page is alone until its reader lets it load what it names elsewhere, such as fonts. */
function PagePreview({ text, refreshNonce, ...view }: PagePreviewProps) {
  const { t } = useI18n();
  // Both states hold the reader they were set for, not a plain yes: a file read anew comes with
  // another TextReader, so consent given for one text doesn't reach the next. A new refreshNonce
  // alone keeps the reader, and with it the consent.
  const [asking, setAsking] = useState<TextReader>();
  const [allowed, setAllowed] = useState<TextReader>();
  const loadsOutside = allowed === text;
  const content = useMemo(
    () => ({ kind: "html", html: text.whole(), loadsOutside }) as const,
    [text, loadsOutside],
  );
  return (
    <>
      {asking === text && !loadsOutside && !view.hidden && (
        <PreviewNews
          text={t("desktop.preview.outside")}
          action={t("desktop.preview.load_outside")}
          onAct={() => setAllowed(text)}
        />
      )}
      <NativeArtifactPreview
        key={refreshNonce}
        content={content}
        onOutside={() => setAsking(text)}
        {...view}
      />
    </>
  );
}

function ComingTable() {
  const { t } = useI18n();
  useSearched("coming");
  return <LoadingState label={t("settings.threads.preview_loading")} />;
}

const FIRST_LETTERS = 30_000;

interface MarkdownFileProps extends MessageProseActions {
  readonly label: string;
  readonly markdown: string;
}

/** The rest of a long report comes when its start is shown. */
function MarkdownFile({ label, markdown: written, ...actions }: MarkdownFileProps) {
  const markdown = useMemo(() => withFactsApart(written), [written]);
  // Cuts at the first blank line from letter 30,000 on, not amid a line: with one at 30,412 the
  // first render gets 30,412 letters, and the whole follows in a deferred render. Without such a
  // line end is -1 and everything is drawn at once.
  const end = markdown.indexOf("\n\n", FIRST_LETTERS);
  const content = useDeferredValue(markdown, end < 0 ? markdown : markdown.slice(0, end));
  // The browser would select the conversation, too.
  const onKeyDown = (event: KeyboardEvent) => {
    if (!matchesKeyCombo(event.nativeEvent, "Mod+A")) return;
    event.preventDefault();
    getSelection()?.selectAllChildren(event.currentTarget);
  };
  const area = useRef<HTMLElement>(null);
  useScrollPlace(area, "prose");
  // Made once and kept; it gets a function because area.current is still null during the first
  // render.
  useSearched(useMemo(() => new ProseSearch(() => area.current), []));
  return (
    <section
      ref={area}
      aria-label={label}
      onKeyDown={onKeyDown}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it
      tabIndex={0}
      className="min-h-0 grow select-text overflow-auto p-5 text-prose outline-none"
    >
      <MessageProse content={content} variant="agent" {...actions} />
    </section>
  );
}

export function SvgArtifactPreview(props: TextPreviewProps) {
  const { file, view, onTextLoaded } = props;
  // The source is fetched when somebody asks for it; until then the effect returns early and the
  // state stays loading.
  const { showSource: enabled } = view;
  // One of the web has been shown by then.
  const preview = useTextPreview(pictureAddress(file.url) ?? file.url, {
    enabled,
    showsStart: true,
    onText: onTextLoaded,
  });
  // Has to come before the check of the status: while the source was never wanted, preview stays
  // at loading, and the picture would not be drawn.
  if (!view.showSource) return <MediaPreview {...props} kind="image" />;
  if (preview.status !== "ok") return <Waiting preview={preview} {...props} />;
  return (
    <CodeViewer label={file.name} text={preview.text} language="xml" wrapLines={view.wrapLines} />
  );
}
