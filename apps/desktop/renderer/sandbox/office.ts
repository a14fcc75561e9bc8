// The page in which the shell shows one office document. Its texts and theme come with
// its address, the document from its own host.

import { OoxmlError } from "@orvane/core/errors/coded-errors";
import { PUT_AWAY, WANTS_FOCUS } from "@orvane/protocol/bridge";
import "../design/styles.css";
import { followAppearance } from "./appearance.ts";
import { fetchFile } from "./fetch-file.ts";
import { FindField } from "./office/find-field.ts";
import {
  type CreateViewer,
  type DocumentViewer,
  hasSheets,
  hasUnits,
  isUnderReview,
  type UnitViewer,
  viewers,
} from "./office/viewers.ts";
import { part, tellFailure } from "./part.ts";

const NOTICE_MS = 10_000;

class OfficeSandboxPage {
  readonly #query = new URLSearchParams(location.search);
  #viewer: DocumentViewer | undefined;
  /** The name of the text that stands in for the document. */
  #status = "loading";
  /** It is there for keys that come before the document. */
  readonly #find = new FindField({
    form: part("find"),
    words: part("find-words"),
    count: part("find-count"),
    previous: part("find-previous"),
    next: part("find-next"),
    close: part("find-close"),
    controls: part("controls"),
  });
  /** The unit at the top, and how many there are. */
  #current = 0;
  #total = 0;
  #noticeTimer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    followAppearance(this.#query, () => {
      this.#nameParts();
      this.#viewer?.showTheme?.();
    });
    addEventListener("pagehide", () => this.#close());
    part("find-open").addEventListener("click", () => this.#find.open());
    addEventListener("message", ({ data }) => data === PUT_AWAY && this.#viewer?.pauseMedia?.());
    // Whoever comes here by a key reads on with it.
    const readOn = () => document.activeElement === document.body && focusContent();
    addEventListener("focus", readOn);
    // A button that was pressed until there was nothing left to do has lost the focus.
    addEventListener("keydown", ({ key }) => /^(?:Arrow|Page|Home|End| )/.test(key) && readOn());
  }

  #nameParts(): void {
    this.#sayStatus(this.#status);
    part("unlock").textContent = this.#query.get("unlock");
    for (const [id, name] of [
      ["previous", "previousUnit"],
      ["next", "nextUnit"],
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
    const file = fetchFile("/document");
    file.catch(() => {});
    const named = this.#query.get("format") ?? "";
    const viewer = await this.#open(await loadViewer(named), file).catch(async (error) => {
      const bytes = new Uint8Array(await file);
      const { formatOfFile } = await import("@orvane/parsers/source/format-of-file");
      const format = formatOfFile(bytes);
      if (!format || format === named) throw error;
      this.#close();
      return this.#open(await loadViewer(format), file);
    });
    part("status").hidden = true;
    if (hasUnits(viewer)) this.#showControls(viewer);
    if (hasSheets(viewer)) {
      viewer.addTool(part("find-open"));
      // The field stands below the sheets, and takes no cell away.
      part("main").dataset.kind = "sheets";
      this.#find.search(viewer);
    }
    // Whoever has typed the password reads on by keyboard. Others may be writing a message.
    if (document.hasFocus() && part("find").hidden) focusContent();
  }

  /**
   * The viewer is there before its file. A protected file opens as soon as somebody knows its
   * password.
   */
  async #open(createViewer: CreateViewer, file: Promise<ArrayBuffer>): Promise<DocumentViewer> {
    const notices = {
      onVisibleUnit: (top: number, total: number, isComplete: boolean) =>
        this.#tellUnit(top, total, isComplete),
      onScaleChange: (scale: number) => {
        tellScale(scale);
        this.#offerNext();
      },
      onLateCopy: () => this.#tell(this.#query.get("copyAgain") ?? ""),
      onCutCopy: (note: string) => this.#tell(note),
    };
    for (let password: string | undefined; ; ) {
      const viewer = createViewer(part("host"), notices, { texts: this.#query, password });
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
    tellScale(viewer.getScale());
    /** Where the view is on its way to: the next press may come before it is there. */
    let goal: number | undefined;
    const step = (by: number) => {
      goal = Math.min(Math.max((goal ?? this.#current) + by, 0), this.#total - 1);
      viewer.scrollToUnit(goal, { behavior: "smooth" });
    };
    part("host").addEventListener("scrollend", () => (goal = undefined), { capture: true });
    const actions = {
      previous: () => step(-1),
      next: () => step(1),
      "zoom-out": () => viewer.zoomOut(),
      "zoom-reset": () => viewer.fitWidth(),
      "zoom-in": () => viewer.zoomIn(),
    };
    for (const [id, act] of Object.entries(actions)) part(id).addEventListener("click", act);
    if (isUnderReview(viewer)) {
      const changes = part("changes");
      changes.hidden = false;
      changes.addEventListener("click", () => {
        const isShown = changes.ariaPressed !== "true";
        changes.ariaPressed = String(isShown);
        // A layout that fails has a page that says so.
        viewer.setShowTrackedChanges(isShown).catch(() => {});
      });
    }
    this.#offerNext();
    part("host").addEventListener("scroll", () => this.#offerNext(), {
      capture: true,
      passive: true,
    });
    addEventListener("resize", () => this.#offerNext());
    // Who presses a button by mouse reads, or searches, on by keyboard. The button has had the
    // focus by then, so that no ring appears around the document.
    const readOn = ({ detail }: MouseEvent) => {
      if (detail === 0) return;
      if (part("find").hidden) focusContent();
      else part("find-words").focus();
    };
    part("bar").addEventListener("click", readOn, { capture: true });
    this.#find.search(viewer);
  }

  fail(error: unknown): void {
    console.warn("[OfficeSandbox] failed to load document:", error);
    tellFailure();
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

  #tellUnit(current: number, total: number, isComplete: boolean): void {
    this.#current = current;
    this.#total = total;
    const label = `${current + 1} / ${total}`;
    part("unit").textContent = total > 0 ? label + (isComplete ? "" : "…") : "";
    part<HTMLButtonElement>("previous").disabled = current <= 0;
    this.#offerNext();
  }

  /** Several units may be in sight, and the last ones never come to the top. */
  #offerNext(): void {
    const viewer = this.#viewer;
    part<HTMLButtonElement>("next").disabled =
      this.#current >= this.#total - 1 ||
      (viewer !== undefined && hasUnits(viewer) && viewer.isAtEnd);
  }

  #tell(text: string): void {
    clearTimeout(this.#noticeTimer);
    part("notice").textContent = text;
    this.#noticeTimer = setTimeout(() => (part("notice").textContent = ""), NOTICE_MS);
  }
}

function focusContent(): void {
  part("host").querySelector<HTMLElement>("[tabindex='0']")?.focus({ preventScroll: true });
}

function loadViewer(format: string): Promise<CreateViewer> {
  return (viewers.get(format) ?? viewers.get("docx")!)();
}

function isLocked(error: unknown): boolean {
  return (
    error instanceof OoxmlError && (error.code === "encrypted" || error.code === "invalid-password")
  );
}

function tellScale(scale: number): void {
  part("zoom-reset").textContent = `${Math.round(scale * 100)}%`;
}

const page = new OfficeSandboxPage();
page.show().catch((error) => page.fail(error));
