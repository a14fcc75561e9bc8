// A loaded workbook. Its sheets are read when they are first shown; the ones shown last
// are kept.

import { fontFamilyKey } from "@orvane/core/fonts/family-key";
import { SourceFonts } from "@orvane/core/fonts/sources/source-fonts";
import { type FontNeed, loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type {
  SheetRef,
  WorkbookModel,
  Worksheet,
  WorksheetSize,
} from "@orvane/core/models/workbook";
import { resolveRegionalFormat } from "@orvane/core/regional-format";
import type { LoadOptions } from "@orvane/core/source/load-options";
import { type ModelSource, selectModelSource } from "@orvane/core/source/model-source";
import {
  type ResourceMetrics,
  ResourceMetricsRecorder,
  resolveResourceOptions,
} from "@orvane/core/worker/resource-metrics";
import {
  normalizeWorksheetLimits,
  type WorksheetLimitOptions,
  type WorksheetLimits,
} from "@orvane/core/worker/worksheet-policy";
import type { SlideFontSources } from "@orvane/drawing/slide-paint-context";
import { readPackage } from "@orvane/parsers/protection/read-package";
import { SourceReader } from "@orvane/parsers/source/source-reader";
import type { WorkbookLimits } from "@orvane/parsers/xlsx/worksheet-units";
import { CellBook } from "../sheet/cell-book.ts";
import { GatheredRows } from "../sheet/gathered-rows.ts";
import { type OpenSheet, openSheet } from "../sheet/open-sheet.ts";
import { openRows } from "../sheet/packed-rows.ts";
import { CellFaces } from "./cell-faces.ts";
import type { SentUnit } from "./packed-source.ts";
import { workbookWorker } from "./worker-ahead.ts";

export interface XlsxLoadOptions extends LoadOptions, WorksheetLimitOptions {
  /** Readers of other formats; the first that claims a file gets it. */
  readonly legacyXls?: ModelSource<"xlsx"> | undefined;
  readonly ods?: ModelSource<"xlsx"> | undefined;
}

type WorkbookReader = SourceReader<WorkbookModel, number, SentUnit, WorkbookLimits>;

/** So many rows of a long sheet are shown at first, and then always so many times more. */
const FIRST_ROWS = 100;
const GROWTH = 4;

/** The worker of a sheet with more JSON keeps several times as much in memory for half a minute. */
const MOST_LEFT_BEHIND = 4 * 1024 * 1024;

type OnPart = (sheet: OpenSheet) => void;

interface KeptSheet {
  readonly sheet: Promise<OpenSheet>;
  /** Known once the sheet is read. */
  size?: WorksheetSize;
  /** Its pictures are asked for when they come into sight. */
  hasObjects?: boolean;
  /** Whoever looks at the sheet before all of it is read is shown this. */
  onPart?: OnPart | undefined;
  /** The part of the sheet that was shown last. */
  part?: OpenSheet;
}

async function loadFonts(needs: readonly FontNeed[], sourceFonts: SourceFonts): Promise<void> {
  await Promise.all([loadStandInFonts(needs), sourceFonts.ensure(needs)]);
}

/** Cells ask for the faces that were fetched for them. */
function withFontNames(model: WorkbookModel, names: ReadonlyMap<string, string>): WorkbookModel {
  if (names.size === 0) return model;
  const fonts = model.styles.fonts.map((font) => {
    const name = names.get(fontFamilyKey(font.name));
    return name === undefined ? font : { ...font, name };
  });
  return { ...model, styles: { ...model.styles, fonts } };
}

export class XlsxWorkbook {
  readonly cells: CellBook;
  /** The same function as long as the workbook lives: decoded pictures hang on it. */
  readonly fetchImage: ImageLoader;
  /** The fonts for the text of objects. */
  readonly fontSources: SlideFontSources;
  readonly #reader: WorkbookReader;
  readonly #model: WorkbookModel;
  readonly #recorder: ResourceMetricsRecorder;
  readonly #sourceFonts: SourceFonts;
  readonly #faces: CellFaces;
  readonly #cacheLimits: WorksheetLimits;
  /** The ones shown last come last. */
  readonly #sheets = new Map<number, KeptSheet>();
  /** Ends when another sheet may be the one that is read. */
  #otherTurn = Promise.withResolvers<void>();

  static async load(
    source: string | ArrayBuffer,
    options: XlsxLoadOptions = {},
  ): Promise<XlsxWorkbook> {
    const worksheetPolicy = normalizeWorksheetLimits(options);
    const { policy, onResourceMetrics, debug } = resolveResourceOptions(options);
    const recorder = new ResourceMetricsRecorder({
      enabled: true,
      format: "xlsx",
      mode: "main",
      policy,
      formatLimits: { xlsxWorksheetLimits: worksheetPolicy },
      onMetrics: onResourceMetrics,
      emitToConsole: debug,
    });
    const sourceFonts = new SourceFonts(options.fonts);
    let reader: WorkbookReader | undefined;
    try {
      const file = await readPackage(source, options.password);
      recorder.setSourceBytes(file.byteLength);
      const { legacyXls, ods, workerTimeoutMs: timeoutMs } = options;
      const otherFormat = selectModelSource([legacyXls, ods], new Uint8Array(file));
      recorder.checkpoint("container ready");
      reader = new SourceReader(file, {
        limits: { ...policy, worksheets: worksheetPolicy },
        startWorker: () => otherFormat?.startWorker() ?? workbookWorker.take(),
        timeoutMs,
        onUsage: (usage) => recorder.observeUsage(usage),
      });
      const stored = await reader.frame;
      const format = resolveRegionalFormat(options.regionalFormat);
      const faces = new CellFaces(stored, format);
      await loadFonts(faces.needs(), sourceFonts);
      const model = withFontNames(stored, sourceFonts.names);
      const workbook = new XlsxWorkbook(
        reader,
        model,
        format,
        recorder,
        sourceFonts,
        faces,
        worksheetPolicy.cache,
      );
      recorder.checkpoint("workbook index ready");
      recorder.succeed({ sheets: workbook.sheets.length });
      return workbook;
    } catch (error) {
      reader?.close();
      sourceFonts.release();
      recorder.fail(error);
      throw error;
    }
  }

  private constructor(
    reader: WorkbookReader,
    model: WorkbookModel,
    regionalFormat: string,
    recorder: ResourceMetricsRecorder,
    sourceFonts: SourceFonts,
    faces: CellFaces,
    cacheLimits: WorksheetLimits,
  ) {
    this.#cacheLimits = cacheLimits;
    this.#sourceFonts = sourceFonts;
    this.#faces = faces;
    this.fontSources = {
      names: sourceFonts.names,
      ensure: (needs) => sourceFonts.ensure(needs),
      rewriteFamilies: (families) => sourceFonts.rewriteFamilies(families),
    };
    this.#reader = reader;
    this.#model = model;
    this.#recorder = recorder;
    this.cells = new CellBook(model, regionalFormat);
    this.fetchImage = (path, type) => reader.readPart(path, type);
  }

  get sheets(): readonly SheetRef[] {
    return this.#model.workbook.sheets;
  }

  /** The one that the author looked at last, or the first that has a tab. */
  get activeSheet(): number {
    const { sheets, activeSheet = 0 } = this.#model.workbook;
    const last = sheets[activeSheet];
    return last && hasTab(last) ? activeSheet : Math.max(0, sheets.findIndex(hasTab));
  }

  /**
   * While a long sheet is read, `onPart` is told of what there is of it. It comes before all
   * that were asked for earlier: these are read on later.
   */
  openSheet(index: number, onPart?: OnPart): Promise<OpenSheet> {
    for (const other of this.#sheets.values()) other.onPart = undefined;
    const kept = this.#sheets.get(index) ?? this.#begin(index);
    this.#sheets.delete(index);
    this.#sheets.set(index, kept);
    kept.onPart = onPart;
    if (kept.part) onPart?.(kept.part);
    this.#changeTurns();
    return kept.sheet;
  }

  /** All of a sheet for whoever looks for something in it. Those that somebody sees come first. */
  readSheet(index: number): Promise<OpenSheet> {
    const known = this.#sheets.get(index);
    if (known) return known.sheet;
    const seen = [...this.#sheets];
    this.#sheets.clear();
    const begun = this.#begin(index);
    for (const [at, sheet] of [[index, begun] as const, ...seen]) this.#sheets.set(at, sheet);
    return begun.sheet;
  }

  getResourceMetrics(): ResourceMetrics | undefined {
    return this.#recorder.metrics;
  }

  destroy(): void {
    this.#sheets.clear();
    this.#reader.close();
    this.#sourceFonts.release();
  }

  #begin(index: number): KeptSheet {
    const whole = Promise.withResolvers<OpenSheet>();
    const kept: KeptSheet = { sheet: whole.promise };
    this.#read(index, kept)
      .then(
        ({ sheet, size }) => {
          kept.size = size;
          kept.hasObjects = sheet.worksheet.objects.length > 0;
          delete kept.part;
          whole.resolve(sheet);
          this.#forgetOldest();
          if (size.jsonBytes > MOST_LEFT_BEHIND && this.#needsNothingMore) this.#reader.rest();
        },
        (error) => {
          // Whoever asks for it again may have more luck.
          if (this.#sheets.get(index) === kept) this.#sheets.delete(index);
          whole.reject(error);
        },
      )
      .then(() => this.#changeTurns());
    return kept;
  }

  /** Unless a link leads to a hidden sheet. */
  get #needsNothingMore(): boolean {
    return this.sheets.every((sheet, index) => {
      const kept = this.#sheets.get(index);
      return kept?.size ? !kept.hasObjects : !hasTab(sheet);
    });
  }

  #changeTurns(): void {
    this.#otherTurn.resolve();
    this.#otherTurn = Promise.withResolvers();
  }

  /** One sheet is read at a time: of those that are not read yet, the one shown last. */
  async #turnOf(kept: KeptSheet): Promise<void> {
    const next = () => [...this.#sheets.values()].findLast(({ size }) => !size);
    while (next() !== kept) await this.#otherTurn.promise;
  }

  /** Sheets that are read have to fit into the limits. The last one is always kept. */
  #forgetOldest(): void {
    const { maxRows, maxCells, maxOwnedUtf8Bytes, maxJsonBytes } = this.#cacheLimits;
    const total = (part: keyof WorksheetSize) =>
      [...this.#sheets.values()].reduce((sum, { size }) => sum + (size?.[part] ?? 0), 0);
    for (const [index, { size }] of [...this.#sheets].slice(0, -1)) {
      const isTooMuch =
        total("rows") > maxRows ||
        total("cells") > maxCells ||
        total("ownedUtf8Bytes") > maxOwnedUtf8Bytes ||
        total("jsonBytes") > maxJsonBytes;
      if (isTooMuch && size) this.#sheets.delete(index);
    }
  }

  async #read(
    index: number,
    kept: KeptSheet,
  ): Promise<{ readonly sheet: OpenSheet; readonly size: WorksheetSize }> {
    let worksheet: Worksheet | undefined;
    let gathered: GatheredRows | undefined;
    let shownAt = FIRST_ROWS;
    for await (const unit of this.#reader.readPieces(index)) {
      const needs = this.#faces.needsOf(unit);
      if (needs.length > 0) await loadFonts(needs, this.#sourceFonts);
      await this.#turnOf(kept);
      if (unit.kind === "begun") {
        ({ worksheet } = unit);
        gathered = new GatheredRows(worksheet, this.cells);
      } else if (!worksheet || !gathered) break;
      else if (unit.kind === "finished") {
        const whole = { ...worksheet, ...unit.added, rows: gathered.rows };
        return { sheet: openSheet(whole, this.cells, gathered), size: unit.size };
      } else {
        gathered.add(unit.kind === "packed" ? openRows(unit.packed) : unit.rows);
        const { rows } = gathered;
        if (!kept.onPart || rows.length < shownAt) continue;
        kept.part = openSheet({ ...worksheet, rows: [...rows] }, this.cells, gathered);
        kept.onPart(kept.part);
        shownAt = rows.length * GROWTH;
      }
    }
    throw new Error(`The sheet ${this.sheets[index]?.name} has no end`);
  }
}

export function hasTab({ state }: SheetRef): boolean {
  return state === undefined || state === "visible";
}
