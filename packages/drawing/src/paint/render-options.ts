// What a caller may say about how a slide is painted.

import type { ChartRenderers } from "@orvane/core/chart/prepare-chart";
import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import type {
  ErrorPlaceholderOption,
  ErrorPlaceholderWire,
} from "@orvane/core/errors/placeholder-option";
import type { PictureDecoding } from "@orvane/core/image/shown-pictures";
import type { Slide } from "@orvane/core/models/slide";
import type { OfficeFonts } from "../fonts/office-fonts.ts";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import type { TableExtent } from "./paint-table.ts";
import type { SheetOptions } from "./painted-size.ts";
import type { PictureLoaders } from "./picture-places.ts";
import type { SlidePainting } from "./slide-painting.ts";

type SlideTheme = NonNullable<Slide["theme"]>;

export interface RenderSlideOptions
  extends SheetOptions,
    PictureLoaders,
    Omit<PictureDecoding, "owner" | "fetchImage">,
    ChartRenderers,
    /** These hold for slides without a theme. */
    SlideTheme,
    Omit<SlidePaintContext, "dpr" | "symbolFaces" | `theme${string}`>,
    Pick<SlidePainting, "tableRowHeightRule" | "tableCellTextColumns"> {
  readonly math?: MathRenderer | undefined;
  /** Finds the faces of the machine that the slide's text is drawn with. */
  readonly officeFonts?: Pick<OfficeFonts, "routesFor"> | undefined;
  readonly regionalFormat?: string | undefined;
  readonly errorPlaceholder?: ErrorPlaceholderOption | undefined;
  /** The same, once it is resolved. */
  readonly errorPlaceholderText?: ErrorPlaceholderWire | undefined;
  /** The slide's text has all the colours that its deck gives it; what is left is black. */
  readonly parsedTextChain?: boolean | undefined;
  /** Whatever the canvas shows already is seen between the elements. */
  readonly skipBackground?: boolean | undefined;
  readonly skipMediaControls?: boolean | undefined;
  /** A veil over the finished slide. */
  readonly dim?: { readonly color: string; readonly opacity: number } | undefined;
  /** Called for tables that have grown beyond their frame. */
  readonly onTableExtent?: ((elementIndex: number, extent: TableExtent) => void) | undefined;
  /**
   * Called for pictures that the slide is shown without. When nobody is told, those that
   * the engine refuses to decode end the painting.
   */
  readonly onPictureFailure?: ((error: unknown) => void) | undefined;
  readonly onPaintComplete?: (() => void) | undefined;
}
