// What every worker does that reads presentations, whatever format they are stored in:
// it opens one file, hands out its slides in order, and its pictures and media by name.

import { readResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { everySign, prepareDocumentFont } from "@orvane/core/fonts/document-font";
import type { DeckBootstrap } from "@orvane/core/models/slide";
import type { PullIdentity } from "@orvane/core/worker/pull-protocol";
import type { PullDriver } from "@orvane/core/worker/pull-session-host";
import { PullSessions } from "@orvane/core/worker/pull-sessions";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { ownBuffer, readRecord, serveDocument } from "@orvane/core/worker/serve-document";

/** An opened presentation. Its records are UTF-8 JSON. */
export interface SlideArchive {
  presentation_bootstrap(): Uint8Array;
  pull_slide(index: number, operationId: number, generation: number, credit: number): Uint8Array;
  acknowledge_slide(operationId: number, generation: number): void;
  cancel_slide(): void;
  close_presentation_session(): void;
  slide_cursor_resource_usage(): Uint8Array;
  extract_image(path: string): Uint8Array;
  extract_media?(path: string): Uint8Array;
  extract_font?(id: string): Uint8Array<ArrayBuffer>;
  /** East Asian characters that its text may have; without it a font keeps all of them. */
  written_signs?(): ReadonlySet<number>;
}

export type PresentationCalls = {
  parse(input: {
    readonly file: ArrayBuffer;
    readonly resourcePolicy: ResourcePolicy;
  }): DeckBootstrap;
  /** Begins a pull session; each of its chunks is a slide. */
  openSlides(firstSlide: number): PullIdentity;
  extractImage(path: string): ArrayBuffer;
  extractMedia(path: string): ArrayBuffer;
  /** By its identifier in the deck's list; made ready for the page. */
  extractFont(id: string): ArrayBuffer;
};

interface LoadedPresentation {
  readonly archive: SlideArchive;
  readonly slideCount: number;
  readonly sessions: PullSessions;
}

export function servePresentation(
  open: (bytes: Uint8Array, limits: ResourcePolicy) => SlideArchive,
): void {
  let presentation: LoadedPresentation | undefined;
  const loaded = () => {
    if (!presentation) throw new Error("Presentation not loaded");
    return presentation;
  };

  serveDocument<PresentationCalls>(
    {
      parse({ file, resourcePolicy }) {
        const archive = open(new Uint8Array(file), resourcePolicy);
        const bootstrap = readRecord<DeckBootstrap>(archive.presentation_bootstrap());
        presentation = {
          archive,
          slideCount: bootstrap.slideCount,
          sessions: new PullSessions(resourcePolicy.internalLimitScale),
        };
        return bootstrap;
      },
      openSlides: (firstSlide) =>
        loaded().sessions.begin((identity) => slideDriver(loaded(), identity, firstSlide)),
      extractImage: (path) => ownBuffer(loaded().archive.extract_image(path)),
      extractMedia: (path) =>
        ownBuffer(loaded().archive.extract_media?.(path) ?? unsupported("media extraction")),
      extractFont(id) {
        const { archive } = loaded();
        const stored = archive.extract_font?.(id) ?? unsupported("font extraction");
        return ownBuffer(prepareDocumentFont(stored, () => archive.written_signs?.() ?? everySign));
      },
    },
    (command) => loaded().sessions.answer(command),
  );
}

function unsupported(operation: string): never {
  throw new Error(`${operation} is unsupported for this source`);
}

function slideDriver(
  { archive, slideCount }: LoadedPresentation,
  { operationId, generation }: PullIdentity,
  firstSlide: number,
): PullDriver {
  let slideIndex = firstSlide;
  return {
    pull(byteCredit) {
      const slide = archive.pull_slide(slideIndex, operationId, generation, byteCredit);
      return { payload: ownBuffer(slide), done: slideIndex + 1 === slideCount };
    },
    acknowledge() {
      archive.acknowledge_slide(operationId, generation);
      slideIndex++;
    },
    cancel: () => archive.cancel_slide(),
    close: () => archive.close_presentation_session(),
    resourceUsage: () => readResourceUsage(archive.slide_cursor_resource_usage()),
  };
}
