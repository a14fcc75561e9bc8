// From a file to everything that its pages are laid out and painted with.

import { createSurface } from "@orvane/core/canvas/surfaces";
import type { ChartRenderers } from "@orvane/core/chart/prepare-chart";
import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { findInstalledFonts, type OfficeFontRequest } from "@orvane/core/fonts/installed-fonts";
import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import type { FontSourceDescriptor } from "@orvane/core/fonts/sources/font-sources";
import { SourceFonts } from "@orvane/core/fonts/sources/source-fonts";
import { type FontNeed, loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import { DocumentBody, type DocumentPiece } from "@orvane/core/models/document-pieces";
import { resolveRegionalFormat } from "@orvane/core/regional-format";
import { type ModelSource, selectModelSource } from "@orvane/core/source/model-source";
import type {
  ResourceMetricsRecorder,
  ResourceOptions,
} from "@orvane/core/worker/resource-metrics";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { WorkerAhead } from "@orvane/core/worker/worker-ahead";
import type { WordFrame } from "@orvane/parsers/docx/docx-source";
import { readPackage } from "@orvane/parsers/protection/read-package";
import { SourceReader } from "@orvane/parsers/source/source-reader";
import { documentFontDemand } from "../blocks/document-font-demand.ts";
import { prepareBody } from "../blocks/prepare-body.ts";
import type { DocumentView, LayoutSource } from "../layout/layout-source.ts";
import { collectPaintResources } from "../paint/collect-resources.ts";
import type { FontDemandEntry } from "../text/segments/font-demand.ts";
import { createLayoutServices } from "../text/shaping/create-layout-services.ts";
import { faceLineMetricRecord } from "../text/shaping/face-metric-records.ts";
import { indexFontMetrics } from "../text/shaping/route-line-metrics.ts";
import type { FontMetricRecord } from "../text/shaping/shaping-records.ts";
import { buildLayoutSource } from "./build-layout-source.ts";
import { type DocumentFonts, loadDocumentFonts } from "./document-fonts.ts";
import { type Formulas, metricsOfFormulas, typesetFormulas } from "./document-formulas.ts";
import { inSlices } from "./in-slices.ts";

export interface OpenDocumentOptions extends ResourceOptions, ChartRenderers {
  /** Of a protected file. */
  readonly password?: string | undefined;
  /** How long the worker may be silent when it has something to answer. */
  readonly workerTimeoutMs?: number | undefined;
  readonly math?: MathRenderer | undefined;
  readonly tiff?: TiffCodec | undefined;
  readonly regionalFormat?: string | undefined;
  /** Where fonts are taken from that the machine lacks; the first that has one serves it. */
  readonly fonts?: readonly FontSourceDescriptor[] | undefined;
  /** Of ideographs in text that names no language; by default that of the document. */
  readonly cjkFallback?: CjkLanguage | undefined;
  /** By default a footnote may begin on the page that mentions it, and end on the next. */
  readonly allowFootnoteContinuation?: boolean | undefined;
  /** For fields that show today's date. */
  readonly currentDate?: Date | undefined;
  /** By default they are shown where the author left them visible. */
  readonly showTrackedChanges?: boolean | undefined;
  /** Readers of other formats; the first that claims a file gets it. */
  readonly legacyDoc?: ModelSource<"docx"> | undefined;
  readonly odt?: ModelSource<"docx"> | undefined;
}

export type DocumentReader = SourceReader<WordFrame, void, DocumentPiece>;

export interface OpenDocument {
  readonly reader: DocumentReader;
  readonly source: LayoutSource;
  readonly view: DocumentView;
  readonly fonts: DocumentFonts;
  /** The caller releases them. */
  readonly sourceFonts: SourceFonts;
  readonly formulas: Formulas;
  /** The same function as long as the document lives: decoded pictures hang on it. */
  readonly fetchImage: ImageLoader;
  readonly regionalFormat: string;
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

function sourceFaceRecords({ metrics }: SourceFonts): FontMetricRecord[] {
  return metrics.flatMap(({ face, metrics: tables }) => {
    const { resolvedFamily: family, weight, style } = face;
    return faceLineMetricRecord({ family, weight, style }, tables) ?? [];
  });
}

export const documentWorker = new WorkerAhead(
  () => new Worker(new URL("./word-document.worker.ts", import.meta.url), { type: "module" }),
);

async function readWhole(reader: DocumentReader): Promise<WordFrame> {
  const { document, ...facts } = await reader.frame;
  const body = new DocumentBody();
  for await (const piece of reader.readPieces()) body.add(piece);
  return { ...facts, document: { ...document, body: body.blocks } };
}

export async function openDocument(
  source: string | ArrayBuffer,
  options: OpenDocumentOptions,
  resourcePolicy: ResourcePolicy,
  recorder: ResourceMetricsRecorder,
  signal?: AbortSignal,
): Promise<OpenDocument> {
  const sourceFonts = new SourceFonts(options.fonts);
  const bytes = await readPackage(source, options.password, signal);
  recorder.setSourceBytes(bytes.byteLength);
  const { legacyDoc, odt, workerTimeoutMs: timeoutMs } = options;
  const otherFormat = selectModelSource([legacyDoc, odt], new Uint8Array(bytes));
  recorder.checkpoint("container ready");
  signal?.throwIfAborted();

  const reader: DocumentReader = new SourceReader(bytes, {
    limits: resourcePolicy,
    startWorker: () => otherFormat?.startWorker() ?? documentWorker.take(),
    timeoutMs,
    onUsage: (usage) => recorder.observeUsage(usage),
  });
  const close = () => reader.close();
  signal?.addEventListener("abort", close);
  const registered: Promise<readonly FontFace[]>[] = [];
  try {
    const { document: parsed, showsRevisions = false } = await readWhole(reader);
    const { cjkFallback: cjkLanguage = parsed.cjkLanguage } = options;
    const prepared = await inSlices(prepareBody(parsed), signal);
    const resources = await inSlices(collectPaintResources(prepared), signal);
    const demand = await inSlices(documentFontDemand(parsed), signal);
    const needs = demand.map(({ fontFamilies: families, text }): FontNeed => ({ families, text }));
    const ownFonts = loadDocumentFonts(parsed, (font) => reader.readFont(font));
    const installedFonts = findInstalledFonts(officeFontRequests(demand));
    registered.push(
      ownFonts.then(({ loaded }) => loaded),
      installedFonts.then(({ faces }) => faces),
    );
    const [fonts, formulas, installed] = await Promise.all([
      ownFonts,
      typesetFormulas(resources, options.math),
      installedFonts,
      probeNativeRouteSentinels(document.fonts),
      loadStandInFonts(needs),
      sourceFonts.ensure(needs, cjkLanguage),
    ]);
    const installedFaces = Array.from(installed.routes.values(), ({ family, ...route }) => ({
      ...route,
      resolvedFamily: family,
    }));
    const faces = [...fonts.faces, ...installedFaces, ...sourceFonts.faces];
    const loaded = [...fonts.loaded, ...installed.faces];
    const services = createLayoutServices(
      { ...parsed, cjkLanguage },
      {
        context: createSurface(1, 1)?.context,
        document,
        faces,
        rewriteFamilies: (families) => sourceFonts.rewriteFamilies(families),
        fontMetrics: indexFontMetrics([...fonts.metrics, ...sourceFaceRecords(sourceFonts)]),
        mathMetrics: metricsOfFormulas(formulas),
      },
    );
    const { currentDate = new Date(), showTrackedChanges = showsRevisions } = options;
    const built = await inSlices(buildLayoutSource(prepared, resources, services), signal);
    const keepsFootnotesWhole = options.allowFootnoteContinuation === false;
    return {
      reader,
      source: { ...built, input: { ...built.input, keepsFootnotesWhole } },
      view: { currentDateMs: currentDate.getTime(), showTrackedChanges },
      fonts: { ...fonts, loaded, faces },
      sourceFonts,
      formulas,
      fetchImage: (path, type) => reader.readPart(path, type),
      regionalFormat: resolveRegionalFormat(options.regionalFormat),
    };
  } catch (error) {
    reader.close();
    sourceFonts.release();
    for (const faces of registered) void faces.then(releaseRegisteredFaces);
    // Whoever calls it off is told so, and not that the worker went.
    signal?.throwIfAborted();
    throw error;
  } finally {
    signal?.removeEventListener("abort", close);
  }
}
