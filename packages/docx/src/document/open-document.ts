// A document's file becomes everything that its pages are laid out and painted with. The
// beginning of a long text is opened by itself, so that its first page needn't wait for the rest.

import { createSurface } from "@orvane/core/canvas/surfaces";
import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import { regionOfLanguage } from "@orvane/core/fonts/cjk-language";
import { defaultFontSet } from "@orvane/core/fonts/font-set";
import { isFamilyInstalled } from "@orvane/core/fonts/installed-family";
import type { OfficeFontRequest } from "@orvane/core/fonts/installed-fonts";
import { nameSourceFaces } from "@orvane/core/fonts/sources/source-fonts";
import { type FontNeed, loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import { DocumentBody, type DocumentPiece } from "@orvane/core/models/document-pieces";
import type { DocModel } from "@orvane/core/models/word-document";
import { pauses } from "@orvane/core/next-task";
import type { WordFrame } from "@orvane/parsers/docx/docx-source";
import type { SourceReader } from "@orvane/parsers/source/source-reader";
import { loadShapes } from "../anchors/late-shapes.ts";
import type { LayoutSource } from "../layout/layout-source.ts";
import { collectPaintResources } from "../paint/collect-resources.ts";
import { documentFontDemand } from "../prepare/document-font-demand.ts";
import { prepareBody } from "../prepare/prepare-body.ts";
import type { FontDemandEntry } from "../text/segments/font-demand.ts";
import { createLayoutServices, withFormulas } from "../text/shaping/create-layout-services.ts";
import type { RegisteredFace } from "../text/shaping/font-routes.ts";
import { alternatesOf, type FontTable, readFontTable } from "../text/shaping/font-strings.ts";
import { indexFontMetrics } from "../text/shaping/route-line-metrics.ts";
import type { TextLayoutService } from "../text/shaping/shaping-records.ts";
import { askForLines } from "./ask-for-lines.ts";
import type { AskedLineHeights } from "./asked-line-heights.ts";
import { buildLayoutSource } from "./build-layout-source.ts";
import type { DocumentSettings } from "./document-calls.ts";
import { Formulas } from "./document-formulas.ts";
import { inSlices } from "./in-slices.ts";
import type { FontQuery, FoundFonts } from "./page-fonts.ts";

/** Reads a document's file, here or in a worker. */
export type DocumentReader = Pick<
  SourceReader<WordFrame, void, DocumentPiece>,
  "frame" | "readPieces" | "readPart"
>;

export interface OpeningHelp {
  readonly math: MathRenderer | undefined;
  /** No canvas tells how far apart the lines of a font stand. */
  readonly lineHeightRatio: TextLayoutService["lineHeightRatio"];
  /** Where they have to be asked for. */
  readonly askedLines?: AskedLineHeights;
  findFonts(query: FontQuery): Promise<FoundFonts>;
  /** Ends the work on a document that nobody waits for. */
  readonly signal?: AbortSignal | undefined;
}

export interface OpenDocument {
  readonly view: ViewedDocument;
  readonly hasRevisions: boolean;
  /** How the view shows it. */
  readonly showsRevisions: boolean;
  readonly faces: readonly RegisteredFace[];
  readonly changeView: (showTrackedChanges: boolean) => Promise<ViewedDocument>;
  /** Opens the whole document, where this is only its beginning. */
  readonly readOn: (() => Promise<OpenDocument>) | undefined;
}

/** A document with its tracked changes shown, or without what they deleted. */
export interface ViewedDocument {
  readonly source: LayoutSource;
  readonly formulas: Formulas;
}

export async function openDocument(
  reader: DocumentReader,
  settings: DocumentSettings,
  help: OpeningHelp,
): Promise<OpenDocument> {
  const { document: frame, hasRevisions, hasDrawings, ...asLeft } = await reader.frame;
  const { showTrackedChanges = asLeft.showsRevisions ?? false } = settings;
  // What has no changes looks the same either way, and is quicker to lay out without them.
  const showsRevisions = hasRevisions && showTrackedChanges;
  const texts = readText(reader, settings.isSeenEarly, help.signal);
  const open = async (): Promise<OpenDocument> => {
    const [{ value: body, done: isWhole = false }] = await Promise.all([
      texts.next(),
      hasDrawings && loadShapes(),
    ]);
    const text = { document: { ...frame, body }, isWhole };
    const opened = await openText(text, showsRevisions, settings, help);
    let whole: Promise<OpenDocument> | undefined;
    return { ...opened, hasRevisions, readOn: isWhole ? undefined : () => (whole ??= open()) };
  };
  return open();
}

/** Ends with the whole text. Of a long one the first piece comes before, if it is seen early. */
async function* readText(
  reader: DocumentReader,
  isSeenEarly: boolean,
  signal: AbortSignal | undefined,
): AsyncGenerator<DocModel["body"], DocModel["body"]> {
  const body = new DocumentBody();
  let comesFirst = isSeenEarly;
  const pause = pauses();
  for await (const piece of reader.readPieces()) {
    const { isFollowed, openSection } = piece;
    if (comesFirst && isFollowed) yield openSection ? [...piece.body, openSection] : piece.body;
    comesFirst = false;
    body.add(piece);
    const rest = pause();
    if (rest) await rest;
    signal?.throwIfAborted();
  }
  return body.blocks;
}

async function openText(
  { document, isWhole }: { readonly document: DocModel; readonly isWhole: boolean },
  showsRevisions: boolean,
  { cjkFallback, keepsFootnotesWhole }: DocumentSettings,
  { math, lineHeightRatio, askedLines, findFonts, signal }: OpeningHelp,
): Promise<Omit<OpenDocument, "readOn" | "hasRevisions">> {
  const { embeddedFonts: embedded = [], cjkLanguage: ownLanguage } = document;
  const cjkLanguage = cjkFallback ?? ownLanguage;
  const prepare = async (showTrackedChanges: boolean) => {
    const prepared = await inSlices(prepareBody(document, showTrackedChanges), signal);
    const resources = await inSlices(collectPaintResources(prepared), signal);
    const formulas = new Formulas(resources, math);
    await (isWhole ? formulas.typesetAll() : formulas.typesetEdges());
    return { prepared, resources, formulas };
  };
  const demand = (await inSlices(documentFontDemand(document), signal)).map((entry) => ({
    ...entry,
    text: charactersOf(entry.text),
  }));
  const fontTable = readFontTable(document);
  const needs = demand.map(
    ({ fontFamilies, text, bold, italic, eastAsiaLanguage }): FontNeed => ({
      families: fontFamilies.flatMap((family) => withAlternates(family, fontTable)),
      text,
      bold,
      italic,
      cjkLanguage: regionOfLanguage(eastAsiaLanguage),
    }),
  );
  const installed = officeFontRequests(demand);
  const setUpText = async () => {
    const [fonts] = await Promise.all([
      findFonts({ embedded, installed, needs, cjkLanguage }),
      loadStandInFonts(needs),
    ]);
    const createServices = () =>
      createLayoutServices(
        { ...document, cjkLanguage },
        {
          context: createSurface(1, 1)?.context,
          lineHeightRatio,
          faces: fonts.faces,
          rewriteFamilies: (families) => nameSourceFaces(families, fonts),
          fontMetrics: indexFontMetrics(fonts.metrics),
        },
      );
    const services = createServices();
    askedLines?.forgetAtNewFaces(defaultFontSet());
    // A single page needs few of them, and asks for those itself.
    if (askedLines && isWhole) askForLines(demand, services.text);
    await askedLines?.learn();
    return { fonts, services, createServices };
  };
  // The page looks for fonts, and measures their lines, while the text is prepared here.
  const [{ fonts, services, createServices }, { prepared, resources, formulas }] =
    await Promise.all([setUpText(), prepare(showsRevisions)]);
  const build = async (...args: Parameters<typeof buildLayoutSource>): Promise<LayoutSource> => {
    const built = await inSlices(buildLayoutSource(...args), signal);
    return { ...built, input: { ...built.input, keepsFootnotesWhole } };
  };
  const source = await build(prepared, resources, withFormulas(services, formulas));
  return {
    view: { source, formulas },
    showsRevisions,
    faces: fonts.faces,
    async changeView(showTrackedChanges) {
      const other = await prepare(showTrackedChanges);
      const own = withFormulas(createServices(), other.formulas);
      return {
        source: await build(other.prepared, other.resources, own),
        formulas: other.formulas,
      };
    },
  };
}

/** Each once: of all the text of a document, they are a few hundred. */
function charactersOf(text: string): string {
  const seen = new Uint8Array(0x11_0000 / 8);
  let characters = "";
  for (let at = 0; at < text.length; at++) {
    const code = text.codePointAt(at)!;
    if (code > 0xffff) at++;
    const bit = 1 << (code & 7);
    if (seen[code >> 3]! & bit) continue;
    seen[code >> 3]! |= bit;
    characters += String.fromCodePoint(code);
  }
  return characters;
}

/** A font that this machine lacks may be drawn with those that the document names for it. */
function withAlternates(family: string | undefined, table: FontTable): readonly string[] {
  if (!family) return [];
  const alternates = alternatesOf(family, table);
  return alternates.length === 0 || isFamilyInstalled(family) ? [family] : [family, ...alternates];
}

/** Each face that the text asks for; those of which much is known may be on the machine. */
function officeFontRequests(demand: readonly FontDemandEntry[]): readonly OfficeFontRequest[] {
  const requests = new Map<string, OfficeFontRequest>();
  for (const { fontFamilies, bold, italic } of demand) {
    const weight = bold ? 700 : 400;
    const style = italic ? "italic" : "normal";
    for (const family of fontFamilies) {
      if (family)
        requests.set(`${family} ${weight} ${style}`, { family, weight, style, format: "docx" });
    }
  }
  return [...requests.values()];
}
