// The fonts of one document, which only a page can find: those that its file brings along,
// those of the machine, and those of its sources. They leave the page with the document.

import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import { loadEmbeddedFace } from "@orvane/core/fonts/embedded-face";
import type { FaceNames } from "@orvane/core/fonts/face-names";
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import {
  findInstalledFonts,
  type LocalFontRoute,
  type OfficeFontRequest,
} from "@orvane/core/fonts/installed-fonts";
import { localRouteKey } from "@orvane/core/fonts/local-font-faces";
import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import { type SourceFaceNames, SourceFonts } from "@orvane/core/fonts/sources/source-fonts";
import { type FontNeed, loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { EmbeddedFont } from "@orvane/core/models/word-document";
import { faceLineMetricRecord } from "../text/shaping/face-metric-records.ts";
import type { RegisteredFace } from "../text/shaping/font-routes.ts";
import type { FontMetricRecord } from "../text/shaping/shaping-records.ts";

export interface FontQuery {
  readonly embedded: readonly EmbeddedFont[];
  readonly installed: readonly OfficeFontRequest[];
  readonly needs: readonly FontNeed[];
  /** Ideographs are drawn as in this language where their text does not say it. */
  readonly cjkLanguage: CjkLanguage | undefined;
}

export interface FoundFonts extends SourceFaceNames {
  readonly faces: readonly RegisteredFace[];
  /** What their files say about the height of lines. */
  readonly metrics: readonly FontMetricRecord[];
}

export class PageFonts {
  readonly #sources: SourceFonts;
  readonly #held: FontFace[] = [];
  // A long text asks for its fonts with its beginning, and once more with all of it.
  #own: DocumentFonts | undefined;
  readonly #local = new Map<string, LocalFontRoute | undefined>();
  #isReleased = false;

  constructor(fonts: unknown) {
    this.#sources = new SourceFonts(fonts);
  }

  async find(query: FontQuery, readFont: ReadFont): Promise<FoundFonts> {
    const { embedded, installed, needs, cjkLanguage } = query;
    const [own] = await Promise.all([
      this.#own ?? this.#loadOwn(embedded, readFont),
      this.#findLocal(installed),
      probeNativeRouteSentinels(document.fonts),
      // The page tells how far apart their lines stand, and lays text over the pictures.
      loadStandInFonts(needs),
      this.#sources.ensure(needs, cjkLanguage),
    ]);
    const localFaces = [...this.#local.values()].flatMap((found) => {
      if (!found) return [];
      const { family, ...route } = found;
      return { ...route, resolvedFamily: family };
    });
    const { names, fallbackNames, faces, metrics } = this.#sources;
    const sourceMetrics = metrics.flatMap(({ face, metrics: tables }) => {
      const { resolvedFamily: family, weight, style } = face;
      return faceLineMetricRecord({ family, weight, style }, tables) ?? [];
    });
    return {
      names,
      fallbackNames,
      faces: [...own.faces, ...localFaces, ...faces],
      metrics: [...own.metrics, ...sourceMetrics],
    };
  }

  /** The names of faces for text outside the document's own. */
  faceNames(needs: readonly FontNeed[]): Promise<FaceNames> {
    return this.#sources.faceNames(needs);
  }

  release(): void {
    this.#isReleased = true;
    releaseRegisteredFaces(this.#held.splice(0));
    this.#sources.release();
  }

  async #findLocal(wanted: readonly OfficeFontRequest[]): Promise<void> {
    const unknown = wanted.filter(
      ({ family, weight = 400, style = "normal" }) =>
        !this.#local.has(localRouteKey(family, weight, style)),
    );
    const { faces, routes, checked } = await findInstalledFonts(unknown);
    this.#hold(faces);
    for (const key of checked) this.#local.set(key, routes.get(key));
  }

  async #loadOwn(embedded: readonly EmbeddedFont[], readFont: ReadFont): Promise<DocumentFonts> {
    const fonts = await loadDocumentFonts(embedded, readFont);
    this.#hold(fonts.loaded);
    // A worker that went down may have left some out.
    if (fonts.faces.length === embedded.length) this.#own = fonts;
    return fonts;
  }

  /** Some come after the document has been closed. */
  #hold(faces: readonly FontFace[]): void {
    if (this.#isReleased) releaseRegisteredFaces(faces);
    else this.#held.push(...faces);
  }
}

interface DocumentFonts {
  /** The caller gives them back with `releaseRegisteredFaces`. */
  readonly loaded: readonly FontFace[];
  readonly faces: readonly RegisteredFace[];
  /** What their files say about the height of lines. */
  readonly metrics: readonly FontMetricRecord[];
}

/** Reads a font that the document's file brings along. */
type ReadFont = (font: EmbeddedFont) => Promise<ArrayBuffer>;

/** Where one cannot be used, the text is drawn as if the document did not have it. */
async function loadDocumentFonts(
  embeddedFonts: readonly EmbeddedFont[],
  readFont: ReadFont,
): Promise<DocumentFonts> {
  const loaded: FontFace[] = [];
  const faces: RegisteredFace[] = [];
  const records: FontMetricRecord[] = [];
  const load = async (embedded: EmbeddedFont) => {
    const { family, weight, style, partPath } = embedded;
    const bytes = new Uint8Array(await readFont(embedded));
    const font = await loadEmbeddedFace({ weight, style, bytes });
    if (font.kind === "refused") throw new Error(font.reason);
    loaded.push(font.face);
    const names = { requestedFamily: family, resolvedFamily: font.family };
    faces.push({ ...names, source: "embedded", resourceIdentity: partPath, weight, style });
    const face = { family: font.family, weight, style, sourceIdentity: partPath };
    const record = font.metrics && faceLineMetricRecord(face, font.metrics);
    if (record) records.push(record);
  };
  await Promise.all(
    embeddedFonts.map((font) =>
      load(font).catch((error) =>
        console.warn(`[ooxml] the document's own ${font.family} cannot be used:`, error),
      ),
    ),
  );
  return { loaded, faces, metrics: records };
}
