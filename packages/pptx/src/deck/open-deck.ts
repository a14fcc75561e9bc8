// From a file to the facts of its deck, and all that its slides will be read and painted
// with.

import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { DeckBootstrap } from "@orvane/core/models/slide";
import { resolveRegionalFormat } from "@orvane/core/regional-format";
import { type ModelSource, selectModelSource } from "@orvane/core/source/model-source";
import { readSource } from "@orvane/core/source/read-source";
import type {
  ResourceMetricsRecorder,
  ResourceOptions,
} from "@orvane/core/worker/resource-metrics";
import { normalizeResourceLimits } from "@orvane/core/worker/resource-policy";
import { PresentationReader } from "./presentation-reader.ts";

/** What a caller may add to the painting of slides. */
export interface SlideExtras {
  readonly math?: MathRenderer;
  readonly tiff?: TiffCodec;
  /** For Han characters whose language nothing tells; by default the deck's own. */
  readonly cjkFallback?: CjkLanguage;
  /** The language of numbers and dates, or "auto". */
  readonly regionalFormat?: string;
}

/** Goes to every painting of the deck's slides. */
export interface DeckPaintOptions extends SlideExtras {
  readonly fetchImage: ImageLoader;
  readonly fetchMedia: (path: string) => Promise<Blob>;
  readonly tableRowHeightRule?: "fixedUnlessSlack";
}

export interface OpenOptions extends SlideExtras, ResourceOptions {
  /** How long the worker may be silent when it has something to answer. */
  readonly workerTimeoutMs?: number;
  /** Readers of other formats; the first that claims a file gets it. */
  readonly legacyPpt?: ModelSource<"pptx">;
  readonly odp?: ModelSource<"pptx">;
}

export interface OpenDeck {
  readonly reader: PresentationReader;
  readonly facts: DeckBootstrap;
  readonly paintOptions: DeckPaintOptions;
}

function startPresentationWorker(): Worker {
  return new Worker(new URL("./presentation.worker.ts", import.meta.url), { type: "module" });
}

export async function openDeck(
  source: string | ArrayBuffer,
  options: OpenOptions,
  recorder: ResourceMetricsRecorder,
): Promise<OpenDeck> {
  const bytes = await readSource(source);
  recorder.setSourceBytes(bytes.byteLength);
  const { legacyPpt, odp, math, tiff, cjkFallback, regionalFormat, workerTimeoutMs } = options;
  const otherFormat = selectModelSource([legacyPpt, odp], new Uint8Array(bytes));
  recorder.checkpoint("container ready");

  const reader = new PresentationReader(bytes, {
    resourcePolicy: normalizeResourceLimits(options),
    startWorker: otherFormat?.startWorker ?? startPresentationWorker,
    timeoutMs: workerTimeoutMs,
    onUsage: (usage) => recorder.observeUsage(usage),
  });
  try {
    const facts = await reader.bootstrap;
    recorder.checkpoint("presentation preflight ready");
    return {
      reader,
      facts,
      paintOptions: {
        math,
        tiff,
        cjkFallback: cjkFallback ?? facts.cjkLanguage,
        regionalFormat: resolveRegionalFormat(regionalFormat),
        ...(otherFormat && otherFormat === odp && { tableRowHeightRule: "fixedUnlessSlack" }),
        fetchImage: async (path, type) => new Blob([await reader.extractImage(path)], { type }),
        fetchMedia: async (path) => new Blob([await reader.extractMedia(path)]),
      },
    };
  } catch (error) {
    reader.close();
    throw error;
  }
}
