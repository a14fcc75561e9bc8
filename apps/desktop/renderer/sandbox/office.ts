// The page in which the shell shows one office document. Its texts and theme come with
// its address, the document from its own host.

import { OoxmlError } from "@orvane/core/errors/coded-errors";
import { isBack } from "@orvane/protocol/back-key";
import {
  FILE_FORMAT_HEADER,
  FILE_NAME_HEADER,
  PUT_AWAY,
  WANTS_FOCUS,
} from "@orvane/protocol/bridge";
import { unsaidAddress } from "@orvane/protocol/unsaid-address";
import { zoomStepOf } from "@orvane/protocol/zoom-keys";
import { followAppearance } from "./appearance.ts";
import { fetchFile } from "./fetch-file.ts";
import { FindField } from "./office/find-field.ts";
import { keepPlace } from "./office/kept-place.ts";
import { UnitControls, type UnitCount } from "./office/unit-controls.ts";
import {
  type CreateViewer,
  type DocumentViewer,
  hasSheets,
  hasUnits,
  type UnitViewer,
  type Viewers,
  zoomDocument,
} from "./office/viewers.ts";
import { part, tellFailure } from "./part.ts";
import "./styles.css";

const NOTICE_MS = 10_000;
const SHOWING_MS = 1000;
/** A double click has read nothing. */
const READ_MS = 500;

class OfficeSandboxPage {
  readonly #query = new URLSearchParams(location.search);
  readonly #viewers: Viewers;
  #viewer: DocumentViewer | undefined;
  #format = "";
  /** The name of the text that stands in for the document. */
  #status = "loading";
  /** It is there for keys that come before the document. */
  readonly #find = new FindField(part("find"), document, part("controls"));
  #units: UnitCount = { total: 0, isComplete: true };
  #controls: UnitControls | undefined;
  #toldAt = 0;
  #noticeTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(viewers: Viewers) {
    this.#viewers = viewers;
    followAppearance(this.#query, () => {
      this.#nameParts();
      this.#viewer?.showTheme?.();
    });
    addEventListener("pagehide", () => this.#close());
    part("find-open").addEventListener("click", () => this.#find.open());
    addEventListener("message", ({ data }) => {
      if (data === PUT_AWAY) this.#viewer?.pauseMedia?.();
    });
    document.addEventListener("keydown", (event) => this.#answer(event) && event.preventDefault());
    // Whoever comes here by a key reads on with it.
    const readOn = () => document.activeElement === document.body && focusContent();
    addEventListener("focus", readOn);
    // A button that was pressed until there was nothing left to do has lost the focus.
    addEventListener("keydown", ({ key }) => /^(?:Arrow|Page|Home|End| )/.test(key) && readOn());
  }

  #nameParts(): void {
    this.#sayStatus(this.#status);
    part("unlock").textContent = this.#query.get("unlock");
    const unit = this.#format === "pptx" ? "Slide" : "Page";
    for (const [id, name] of [
      ["previous", `previous${unit}`],
      ["next", `next${unit}`],
      ["zoom-out", "zoomOut"],
      ["zoom-reset", "zoomReset"],
      ["zoom-in", "zoomIn"],
      ["changes", "trackedChanges"],
      ["find-open", "find"],
      ["find-words", "find"],
      ["find-previous", "findPrevious"],
      ["find-next", "findNext"],
      ["find-close", "close"],
    ] as const) {
      const label = this.#query.get(name) ?? "";
      Object.assign(part(id), { title: label, ariaLabel: label });
    }
  }

  #sayStatus(text: string): void {
    this.#status = text;
    part("status-text").textContent = this.#query.get(text);
  }

  async show(): Promise<void> {
    // It comes while its viewer starts, or once somebody points at it: see `prepareViewer`.
    const response = fetchFile("/document");
    const file = response.then((answer) => answer.arrayBuffer());
    file.catch(() => {});
    const isChosen = new AbortController();
    const choose = () => isChosen.abort();
    response.then(choose, choose);
    const expected = this.#query.get("format") ?? "";
    // The viewer is there before its file.
    this.#viewer = this.#create(expected, await this.#viewers.load(expected));
    this.#viewers
      .prepare(isChosen.signal)
      .catch((error) => console.warn("[OfficeSandbox] viewers can't be made ready:", error));
    const { headers } = await response;
    const named = headers.get(FILE_FORMAT_HEADER) ?? expected;
    if (named !== expected) this.#close();
    const viewer = await this.#open(named, file).catch(async (error) => {
      const bytes = new Uint8Array(await file);
      const { formatOfFile } = await import("@orvane/parsers/source/format-of-file");
      const format = formatOfFile(bytes);
      if (!format || format === named) throw error;
      this.#close();
      return this.#open(format, file);
    });
    part("status").hidden = true;
    // Whoever waits for the first picture comes before the room that others take.
    setTimeout(() => this.#viewers.keep(this.#format), SHOWING_MS);
    nameContent(headers.get(FILE_NAME_HEADER) ?? "");
    if (hasUnits(viewer)) this.#showControls(viewer);
    if (hasSheets(viewer)) {
      viewer.addTool(part("find-open"));
      // The field stands below the sheets, and takes no cell away.
      part("main").dataset.kind = "sheets";
      this.#find.search(viewer);
      void keepPlace(viewer);
    }
    // Whoever has typed the password reads on by keyboard. Others may be writing a message.
    if (document.hasFocus() && part("find").hidden) focusContent();
  }

  #create(format: string, createViewer: CreateViewer, password?: string): DocumentViewer {
    this.#format = format;
    this.#nameParts();
    const notices = {
      onVisibleUnit: (_top: number, total: number, isComplete: boolean) => {
        this.#units = { total, isComplete };
        this.#controls?.show();
      },
      onScaleChange: () => this.#controls?.show(),
      mayOpenLink: (url: string, words: string) => this.#mayOpenLink(url, words),
      onLateCopy: () => this.#tell(this.#query.get("copyAgain") ?? ""),
      onCutCopy: (note: string) => this.#tell(note),
    };
    return createViewer(part("host"), notices, { texts: this.#query, password });
  }

  /** A protected file opens as soon as somebody knows its password. */
  async #open(format: string, file: Promise<ArrayBuffer>): Promise<DocumentViewer> {
    const createViewer = await this.#viewers.load(format);
    for (let password: string | undefined; ; ) {
      const viewer = this.#viewer ?? this.#create(format, createViewer, password);
      this.#viewer = viewer;
      try {
        await viewer.load(await file);
        return viewer;
      } catch (error) {
        if (!isLocked(error)) throw error;
        this.#close();
        password = await this.#askForPassword(password !== undefined);
      }
    }
  }

  #askForPassword(isWrong: boolean): Promise<string> {
    const field = part<HTMLInputElement>("password");
    const show = (isAsking: boolean, text: string) => {
      part("lock").hidden = !isAsking;
      part("spinner").toggleAttribute("hidden", isAsking);
      this.#sayStatus(text);
    };
    show(true, isWrong ? "wrongPassword" : "locked");
    const answered = new AbortController();
    const { signal } = answered;
    const wantFocus = () => {
      if (document.hasFocus()) field.focus();
      // Whoever is typing elsewhere goes on there: the page around this one knows.
      else parent.postMessage(WANTS_FOCUS, "*");
    };
    addEventListener("focus", () => field.focus(), { signal });
    // Asked when the view comes back. The password would be typed into a message otherwise.
    addEventListener("message", ({ data }) => data === WANTS_FOCUS && wantFocus(), { signal });
    wantFocus();
    return new Promise((resolve) => {
      const answer = (event: SubmitEvent) => {
        event.preventDefault();
        answered.abort();
        show(false, "loading");
        resolve(field.value);
        field.value = "";
      };
      part("lock").addEventListener("submit", answer, { once: true });
    });
  }

  #showControls(viewer: UnitViewer): void {
    this.#controls = new UnitControls(viewer, () => this.#units);
    // Who presses a button by mouse reads, or searches, on by keyboard. The button has had the
    // focus by then, so that no ring appears around the document.
    const readOn = ({ detail }: MouseEvent) => {
      if (detail === 0) return;
      if (part("find").hidden) focusContent();
      else part("find-words").focus();
    };
    part("bar").addEventListener("click", readOn, { capture: true });
    this.#find.search(viewer);
    void keepPlace(viewer);
  }

  /** What the browser, or the workbench around this page, would do otherwise. */
  #answer(event: KeyboardEvent): boolean {
    const viewer = this.#viewer;
    const zoom = zoomStepOf(event);
    if (!viewer || event.defaultPrevented) return false;
    if (!zoom) return isBack(event) && viewer.goBack();
    zoomDocument(viewer, zoom);
    return true;
  }

  fail(error: unknown): void {
    console.warn("[OfficeSandbox] failed to load document:", error);
    tellFailure();
    this.#viewers.keep("");
    this.#find.destroy();
    this.#close();
    part("host").replaceChildren();
    part("spinner").remove();
    const isTooOld = error instanceof OoxmlError && error.code === "legacy-binary-format";
    this.#sayStatus(isTooOld ? "tooOld" : "failed");
  }

  #close(): void {
    this.#viewer?.destroy();
    this.#viewer = undefined;
  }

  /** Words that name another address are believed. Whoever presses them reads the true one first. */
  #mayOpenLink(url: string, words: string): boolean {
    const address = unsaidAddress(words, url);
    if (address === undefined) return true;
    const notice = (this.#query.get("otherAddress") ?? "{address}").replace("{address}", address);
    if (part("notice").textContent !== notice) this.#tell(notice);
    return performance.now() - this.#toldAt >= READ_MS;
  }

  #tell(text: string): void {
    this.#toldAt = performance.now();
    clearTimeout(this.#noticeTimer);
    part("notice").textContent = text;
    this.#noticeTimer = setTimeout(() => (part("notice").textContent = ""), NOTICE_MS);
  }
}

function contentPart(): HTMLElement | null {
  return part("host").querySelector("[tabindex='0']");
}

function focusContent(): void {
  contentPart()?.focus({ preventScroll: true });
}

/** Without a name, screen readers give it all of its pages. Sheets have one of their own. */
function nameContent(encodedName: string): void {
  const content = contentPart();
  if (encodedName && content && !content.ariaLabel)
    Object.assign(content, { role: "region", ariaLabel: decodeURIComponent(encodedName) });
}

function isLocked(error: unknown): boolean {
  return (
    error instanceof OoxmlError && (error.code === "encrypted" || error.code === "invalid-password")
  );
}

export function showDocument(viewers: Viewers): void {
  const page = new OfficeSandboxPage(viewers);
  page.show().catch((error) => page.fail(error));
}
