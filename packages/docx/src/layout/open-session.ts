// The session in which a document is laid out: it measures paragraphs and tables for the
// pages and lays out their other stories. What it remembers outlives single passes.

import { paragraphFloats } from "../anchors/object-floats.ts";
import { computeNoteNumbers } from "../footnotes/note-numbering.ts";
import { numbersOnPage } from "../footnotes/note-numbers.ts";
import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import { AlikeParagraphs } from "../prepare/alike-paragraphs.ts";
import { collectStories, storyKey } from "../prepare/document-stories.ts";
import { groupFrameParagraphs } from "../prepare/frame-groups.ts";
import { linesOfPage } from "../prepare/line-direction.ts";
import type { StoryContext } from "../prepare/section-layout.ts";
import { BandStories } from "./band-stories.ts";
import { FrameContents } from "./frame-contents.ts";
import type {
  LayoutSession,
  OnAllPagesShown,
  PageScene,
  ParagraphMeasurement,
  ParagraphMeasureRequest,
  PassFacts,
} from "./layout-session.ts";
import type { DocumentView, LayoutSource } from "./layout-source.ts";
import { allPagesOf } from "./page-facts.ts";
import { ParagraphLayouter } from "./paragraph-layouter.ts";
import type { FlowingParagraph } from "./paragraph-request.ts";
import { revisionColors } from "./revision-colors.ts";
import { StoryContexts } from "./story-contexts.ts";
import { flowingParagraph, framedParagraph } from "./story-flow.ts";
import { StoryLayouter } from "./story-layouter.ts";

/** More than the pages hold that are being laid out. */
const KEPT_OF_BODY = 1000;
/** Cells are many and small. This is what the tries of a few pages ask about again. */
const KEPT_OF_STORIES = 400;
/** Those of a page and the next one, for text and bands, upright and turned. */
const KEPT_ENVIRONMENTS = 8;

interface KnownEnvironment extends Pick<PageScene, "sectionOccurrenceId"> {
  readonly isInBand: boolean;
  readonly environment: LayoutEnvironment;
}

const body: StoryContext = {
  story: "body",
  containers: [],
  mainBodyFlow: true,
};

/**
 * Works in two steps. The outer call gathers what depends only on the document and the view, so
 * another date or another choice about tracked changes needs a new call. The function it returns
 * opens one session for each set of pass facts. All those sessions share the layouters, bands,
 * contexts and frame contents made here, which is how a paragraph laid out in one pass can be
 * found again in the next.
 */
export function openLayoutSession(
  source: LayoutSource,
  view: DocumentView,
): (facts: PassFacts, onAllPagesShown: OnAllPagesShown) => LayoutSession {
  const { document, input, options, services } = source;
  const stories = collectStories(document);
  // Both layouters and the story layouter get the same register, so paragraphs that are alike are
  // traced back to the same first one wherever they stand.
  const alike = new AlikeParagraphs();
  const paragraphs = new ParagraphLayouter(options, KEPT_OF_BODY, alike);
  const bands = new BandStories();
  // A layouter of its own, because each drops its oldest entries once it holds too many. With one
  // memory for both, the many paragraphs of cells would push out those of the body.
  const storyParagraphs = new ParagraphLayouter(options, KEPT_OF_STORIES, alike);
  const contexts = new StoryContexts();
  const frameContents = new FrameContents(paragraphs);
  const frames = groupFrameParagraphs(document.body);
  const { noteLayoutSettings } = input;
  const { footnote, endnote } = noteLayoutSettings.numbering;
  const numbers = computeNoteNumbers(document, noteLayoutSettings);
  // The part of the environment that is the same on every page. It is spread into each record, so
  // the records share the nested objects.
  const common = {
    layoutServices: services,
    compat: options.compat,
    characterSpacingControl: options.characterSpacingControl,
    documentHasEastAsianText: options.documentHasEastAsianText,
    showTrackedChanges: view.showTrackedChanges,
    revisionAuthorColor: revisionColors(),
    noteNumbering: {
      footnote: { format: footnote.format, start: 1 },
      endnote: { format: endnote.format, start: 1 },
      formats: numbers.formats,
    },
    currentDateMs: view.currentDateMs,
    pageWritingMode: "horizontal-tb",
  } as const;

  return (facts, onAllPagesShown) => {
    // Starts empty for each session, since a record holds the facts and the callback of its own
    // pass. Kept any longer, it would show fields the page counts of an earlier pass.
    let known: readonly KnownEnvironment[] = [];
    /** One record for each page, so that what was laid out there is found again. */
    const environmentOf = (scene: PageScene): LayoutEnvironment => {
      const { pageIndex, pageNumber, notePages, section, isInBand = false } = scene;
      const { sectionOccurrenceId, sectionNumber } = scene;
      const { displayNumber, format, chapter } = pageNumber;
      const lines = linesOfPage(section);
      // A page index alone doesn't settle the record. Page index 4 may be tried as number 5 where
      // a section goes on, and as number 1 where the next one starts counting anew, and each needs
      // its own. A band differs from the text of the same page because only its record has the
      // section number.
      const before = known.find(
        (one) =>
          one.isInBand === isInBand &&
          // The last page of a section asks for the next one as if that went on with it.
          one.sectionOccurrenceId === sectionOccurrenceId &&
          one.environment.pageIndex === pageIndex &&
          one.environment.displayPageNumber === displayNumber &&
          one.environment.uprightResourceOrientation === lines.uprightResourceOrientation,
      );
      if (before) return before.environment;
      const allPages = allPagesOf(facts, sectionOccurrenceId);
      const environment: LayoutEnvironment = {
        ...common,
        ...lines,
        noteNumbers: numbersOnPage(numbers, notePages, pageIndex),
        pageIndex,
        // A function, so that reading it leaves a trace: the callback learns which field relied on
        // facts about all pages, and whether it stands in a band. The facts themselves were picked
        // when the record was made.
        allPages: (field) => {
          onAllPagesShown(field, isInBand);
          return allPages;
        },
        displayPageNumber: displayNumber,
        pageNumberFormat: format,
        pageChapter: chapter,
        ...(isInBand && { sectionNumber }),
        closingPairRootSource: true,
      };
      // The newest stands first, so the cut drops the one made longest ago. Finding a record again
      // doesn't move it forward, and one that was dropped is simply made anew.
      known = [{ sectionOccurrenceId, isInBand, environment }, ...known].slice(
        0,
        KEPT_ENVIRONMENTS,
      );
      return environment;
    };
    const storyLayouter = new StoryLayouter({
      source,
      paragraphs: storyParagraphs,
      alike,
      contexts,
      environmentOf,
    });

    const measureParagraph = (
      request: ParagraphMeasureRequest,
      scene: PageScene,
    ): ParagraphMeasurement => {
      const { input: block, location, cursor, deferredAnchorIds, suppressSpaceBefore } = request;
      const { paragraph, source: own } = block;
      const { availableBounds: bounds, cursorPt, section, flowDomainId } = location;
      const { yPt } = cursorPt;
      const flow = {
        blocks: document.body,
        bounds,
        flowDomainId,
        context: body,
        scene: { ...scene, section },
        options: {},
      };
      // The depth is counted from the cursor: at 100 with a depth of 300, lines are needed down to
      // 400. A remembered layout that was cut short serves again only if it reached at least as
      // deep.
      const placement = { startYPt: yPt, neededYPt: yPt + request.depthPt, suppressSpaceBefore };
      const reached = { yPt, beside: scene, environment: environmentOf(scene) };
      // Boxes inside the paragraph are laid out through the story layouter, in the same scene as
      // the paragraph. The deferred anchors go on last, over whatever the flow request says.
      const asked: FlowingParagraph = {
        ...flowingParagraph(flow, reached, { paragraph, source: own, cursor, placement }, (story) =>
          storyLayouter.layoutBox(story, scene),
        ),
        deferredAnchorIds,
      };
      // A paragraph that belongs to a frame is tried with its whole group first. If that yields
      // nothing, it is laid out below like any other, from the same request.
      const frame = frames.get(paragraph);
      const framed = frame && framedParagraph(flow, reached, frame, asked, frameContents);
      if (framed) return framed;
      const { layout, lineEnds } = paragraphs.layout(asked);
      return {
        layout,
        blockExtentPt: layout.advancePt,
        lineEnds,
        flowRegistryDelta: paragraphFloats(layout),
      };
    };

    return {
      input,
      // A story that the document doesn't have counts as one without blocks.
      blocksOf: (story) => stories.get(storyKey(story)) ?? [],
      measureParagraph,
      prepareTable: (request, scene) => storyLayouter.prepareTable(request, scene),
      measureTable: (request, scene) => storyLayouter.measureTable(request, scene),
      layoutStory: (request, scene, cut) => {
        const layOut = () => storyLayouter.layout(request, scene, cut);
        const { story } = request.source;
        // Headers and footers come back on page after page, so they go through the bands, with the
        // environment as part of the question. The layout is handed over as a function, which
        // leaves it to the bands when to run it. Other stories are laid out directly.
        if (story !== "header" && story !== "footer") return layOut();
        return bands.of({ request, scene, cut, environment: environmentOf(scene) }, layOut);
      },
    };
  };
}
