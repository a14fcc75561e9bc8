// Remembers headers and footers. Every try of a page asks for its own and for those of the
// next one, and most pages of a section show the same. Only what their fields say can differ.

import { forgetOldest } from "@orvane/core/forget-oldest";
import type { Block } from "@orvane/core/models/word-document";
import { finish } from "../flow/steps.ts";
import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import type { SectionLayout } from "../prepare/section-layout.ts";
import { visitStory } from "../prepare/walk-document.ts";
import { fieldDisplayText } from "../text/runs/field-text.ts";
import { noteNumberOf } from "../text/runs/note-marks.ts";
import type { PageScene, StoryCut, StoryLayoutRequest, StoryPart } from "./layout-session.ts";

export interface AskedBand {
  readonly request: StoryLayoutRequest;
  readonly scene: PageScene;
  readonly cut: StoryCut | undefined;
  readonly environment: LayoutEnvironment;
}

interface KnownBand {
  readonly section: SectionLayout;
  readonly part: StoryPart;
}

type ChangingText = (environment: LayoutEnvironment) => string | number | undefined;

/** A page and the next one have two each, and may be tried with others. */
const KEPT_OF_PAGES = 16;

export class BandStories {
  /** The latest last. */
  readonly #known = new Map<string, KnownBand>();
  readonly #changingTexts = new WeakMap<readonly Block[], readonly ChangingText[]>();

  of(asked: AskedBand, layOut: () => StoryPart): StoryPart {
    const { section } = asked.scene;
    const key = this.#keyOf(asked);
    const known = this.#known.get(key);
    const part = known?.section === section ? known.part : layOut();
    this.#known.delete(key);
    this.#known.set(key, { section, part });
    forgetOldest(this.#known, KEPT_OF_PAGES);
    return part;
  }

  /** Objects can stand at the inner or outer edge of their page, which changes sides. */
  #keyOf({ request, scene, cut, environment }: AskedBand): string {
    const { source, bounds, bandTranslationPt } = request;
    const { story, storyInstance } = source;
    const texts = this.#textsIn(request).map((textIn) => textIn(environment));
    const side = scene.pageIndex % 2;
    const roomPt = cut?.room.heightPt;
    const { textSpan } = scene;
    return JSON.stringify([
      story,
      storyInstance,
      bounds,
      bandTranslationPt,
      `${roomPt}`,
      side,
      textSpan,
      texts,
    ]);
  }

  #textsIn({ blocks, source }: StoryLayoutRequest): readonly ChangingText[] {
    const known = this.#changingTexts.get(blocks);
    if (known) return known;
    const texts: ChangingText[] = [];
    const visit = visitStory(blocks, source, ({ runs }) => {
      for (const run of runs) {
        if (run.type === "field") texts.push((environment) => fieldDisplayText(run, environment));
        const note = run.type === "text" ? run.noteRef : undefined;
        if (note) texts.push((environment) => noteNumberOf(note, environment));
      }
    });
    finish(visit);
    this.#changingTexts.set(blocks, texts);
    return texts;
  }
}
