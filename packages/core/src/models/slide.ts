// Slides as the parsers deliver them: every style, placeholder and group is
// resolved. Geometry and line widths are EMU, font sizes points, angles degrees.

import type { ChartModel } from "../chart/chart-model.ts";
import type {
  Edges,
  Fill,
  Line,
  PatternFill,
  PictureRecord,
  Subpath,
  SubpathPaint,
  VerticalMode,
} from "../drawingml/drawing-records.ts";
import type { Glow, Reflection, Shadow, ShapeEffects } from "../drawingml/effect-records.ts";
import type { MathNode } from "./equation.ts";

/** What is known of a presentation before any of its slides is read. */
export interface DeckBootstrap {
  readonly slideCount: number;
  readonly slideWidth: number;
  readonly slideHeight: number;
  readonly slides: { readonly id?: string; readonly partPath?: string }[];
  readonly majorFont?: string;
  readonly minorFont?: string;
  /** The country in whose forms Chinese characters are drawn where no text says it. */
  readonly cjkLanguage?: "sc" | "tc" | "hk" | "jp" | "kr";
  /** Fonts that travel with the file. Their bytes are asked for by `id`. */
  readonly embeddedFonts?: {
    readonly family: string;
    readonly weight: 400 | 700;
    readonly style: "normal" | "italic";
    readonly id: string;
  }[];
}
export interface SlideComment {
  readonly id: string;
  /** An answer names the comment that it answers. */
  readonly parentId?: string;
  readonly author?: string;
  readonly date?: string;
  readonly text: string;
  readonly status?: string;
  readonly anchors?: {
    readonly type: "drawingElement" | "textRange" | "slide";
    readonly elementId?: string;
  }[];
  readonly x: number;
  readonly y: number;
}

export interface Slide {
  readonly index: number;
  readonly slideNumber: number;
  /** The slide could not be read at all. It has no elements then. */
  readonly parseError?: string;
  readonly hidden?: boolean;
  /** What the speaker wrote below the slide, as plain text. */
  readonly notes?: string;
  readonly comments?: readonly SlideComment[];
  /** Everything on the slide, from back to front, what its layout and master put there included. */
  readonly elements: readonly SlideElement[];
  /** Tells where each element comes from: the slide itself, its layout or its master. */
  readonly elementSources: { readonly origin: "slide" | "layout" | "master" }[];
  readonly background?: Fill;
  readonly theme?: {
    readonly defaultTextColor?: string;
    readonly majorFont?: string;
    readonly minorFont?: string;
    readonly hlinkColor?: string;
  };
  /** What of the slide could not be read, though the rest is shown. */
  readonly partFailures?: readonly { readonly partPath?: string; readonly message: string }[];
}

export type SlideElement =
  ShapeElement | PictureElement | MediaElement | TableElement | ChartElement;
export interface ElementBase {
  readonly type: "shape" | "picture" | "media" | "table" | "chart";
  readonly id?: string;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly rotation: number;
  readonly flipH: boolean;
  readonly flipV: boolean;
  /** Where a click on the element leads. */
  readonly hyperlink?: DrawingLink;
  /** What the element shows, for those who can't see it. */
  readonly description?: string;
  /** What to draw instead where an equation can't be typeset. */
  readonly mathFallback?: MathFallback;
  readonly group?: ElementGroup;
}

/**
 * A group that casts a shadow or the like as a whole. Its members follow each other among the
 * elements.
 */
export interface ElementGroup {
  readonly frame: Pick<ElementBase, "x" | "y" | "width" | "height">;
  readonly effects: ShapeEffects;
}

export type DrawingLink =
  | { readonly kind: "external"; readonly url: string }
  | { readonly kind: "internal"; readonly ref: string };
/**
 * Elements to draw where an equation can't be typeset. They take the place of the equation's
 * element, of the `before` elements below it, and of the `after` elements above it.
 */
export interface MathFallback {
  readonly before: number;
  readonly after: number;
  readonly elements: readonly SlideElement[];
}

export interface ShapeElement extends ElementBase, Effects3D, ShapeEffects {
  readonly type: "shape";
  /** A built-in shape goes by its name in files, with up to eight settings for its proportions. */
  readonly geometry?: string;
  readonly adj?: number;
  readonly adj2?: number;
  readonly adj3?: number;
  readonly adj4?: number;
  readonly adj5?: number;
  readonly adj6?: number;
  readonly adj7?: number;
  readonly adj8?: number;
  /** An outline that the author drew wins over `geometry`. */
  readonly custGeom?: readonly Subpath[];
  readonly custGeomPaint?: readonly SubpathPaint[];
  readonly fill?: Fill | null;
  readonly stroke?: Line | null;
  readonly textBody?: TextBody;
  /** The text of the shape is the heading of the slide. */
  readonly isTitle?: boolean;
  /** A picture or chart belongs here that the file lacks, or that cannot be read. */
  readonly isUnavailable?: boolean;
  /** The shape is part of a diagram, which a program has laid out. */
  readonly inDiagram?: boolean;
  /** The part of the shape that has room for text. */
  readonly textRect?: {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
  };
}
/** How the shape stands in space, and what it is made of. */
export interface Effects3D {
  readonly scene3d?: {
    readonly camera?: {
      readonly prst: string;
      readonly rot?: Rot3;
      readonly fov?: number;
      readonly zoom?: number;
    };
    readonly lightRig?: {
      readonly rig: string;
      readonly dir: "t" | "tr" | "r" | "br" | "b" | "bl" | "l" | "tl";
      readonly rot?: Rot3;
    };
  };
  readonly sp3d?: {
    readonly bevelT?: Bevel;
    readonly bevelB?: Bevel;
    readonly extrusionH?: number;
    readonly extrusionClr?: string;
    readonly contourW?: number;
    readonly contourClr?: string;
    readonly prstMaterial?: string;
  };
}
export interface Rot3 {
  readonly lat: number;
  readonly lon: number;
  readonly rev: number;
}
export interface Bevel {
  readonly w: number;
  readonly h: number;
  readonly prst: string;
}

export interface PictureElement extends ElementBase, Effects3D, ShapeEffects, PictureRecord {
  readonly type: "picture";
  /** The picture fills this part of its frame, which cuts off what reaches beyond it. */
  readonly fillRect?: Edges;
  /** It is as large as its frame allows without being stretched, and stands in the middle. */
  readonly keepsShape?: boolean;
  readonly rotWithShape?: boolean;
  readonly prstGeom?: string;
  readonly prstAdjust?: readonly number[];
  readonly custGeom?: readonly Subpath[];
  readonly fill?: Fill | null;
  readonly stroke?: Line | null;
}
export interface MediaElement extends ElementBase {
  readonly type: "media";
  readonly mediaKind: "video" | "audio";
  readonly posterPath?: string;
  readonly posterMimeType?: string;
  readonly mediaPath?: string;
}
export interface ChartElement extends ElementBase {
  readonly type: "chart";
  readonly chart: ChartModel;
}

export interface TableElement extends ElementBase {
  readonly type: "table";
  /** How wide the columns are, from the first to the last. */
  readonly cols: readonly number[];
  readonly rows: { readonly height: number; readonly cells: readonly SlideCell[] }[];
  readonly background?: Fill;
  readonly rtl?: boolean;
  /** The first row names what stands in the columns. */
  readonly hasHeader?: boolean;
}
export interface SlideCell {
  /** A cell to the left covers this one, as `vMerge` says of a cell above. */
  readonly hMerge?: boolean;
  readonly vMerge?: boolean;
  readonly gridSpan?: number;
  readonly rowSpan?: number;
  readonly textBody?: TextBody;
  readonly fill?: Fill | null;
  /** The table's style gives this colour to text that has none of its own. */
  readonly textColor?: string;
  readonly horzOverflow?: "overflow" | "clip";
  readonly borderL?: Line | null;
  readonly borderR?: Line | null;
  readonly borderT?: Line | null;
  readonly borderB?: Line | null;
  readonly diagonalTl?: Line | null;
  readonly diagonalTr?: Line | null;
}

export interface TextBody {
  readonly paragraphs: readonly SlideParagraph[];
  readonly vert?: VerticalMode;
  /** The text is turned by so many degrees within its shape. */
  readonly rotation?: number;
  /** The text stays upright when its shape turns. */
  readonly upright?: boolean;
  readonly lIns: number;
  readonly rIns: number;
  readonly tIns: number;
  readonly bIns: number;
  readonly wrap?: "none" | "square";
  /** Text that the shape has no room for is not seen. */
  readonly isCut?: boolean;
  /** "norm" makes the text smaller until it fits, "sp" the shape larger. */
  readonly autoFit?: "norm" | "sp";
  /** By `fontScale` and `lnSpcReduction` the program that saved the file had shrunk the text. */
  readonly fontScale?: number;
  readonly lnSpcReduction?: number;
  /** The file doesn't say how much the text shrinks, so that it has to be worked out. */
  readonly shrinkOnOverflow?: boolean;
  readonly numCol?: number;
  readonly spcCol?: number;
  readonly rtlCol?: boolean;
  readonly verticalAnchor?: "t" | "ctr" | "b";
  readonly anchorCtr?: boolean;
  readonly spcFirstLastPara?: boolean;
  /** Only false matters: lines are then as high as they would be in a sheet. */
  readonly compatLnSpc?: boolean;
  /** The text is bent into this shape. */
  readonly textWarp?: {
    readonly preset: string;
    readonly adj?: readonly number[];
    /** Along a path, letters are as large as the shape has room for. */
    readonly growsWithShape?: boolean;
  };
}

export interface SlideParagraph {
  readonly runs: readonly SlideRun[];
  /** The level in its list, from 0. */
  readonly lvl?: number;
  readonly marL?: number;
  readonly marR?: number;
  readonly indent?: number;
  readonly alignment?: "l" | "ctr" | "r" | "just" | "justLow" | "dist" | "thaiDist";
  readonly rtl?: boolean;
  readonly spaceLine?:
    | { readonly type: "pct"; readonly val: number }
    | { readonly type: "pts"; readonly val: number };
  readonly spaceBefore?: number;
  readonly spaceAfter?: number;
  readonly spaceBeforePct?: number;
  readonly spaceAfterPct?: number;
  /** The `def` members hold for a paragraph without text, and for runs that don't say otherwise. */
  readonly defFontSize?: number;
  readonly defFontFamily?: string;
  readonly defBold?: boolean;
  readonly defItalic?: boolean;
  readonly defColor?: string;
  readonly bullet: Bullet;
  readonly fontAlgn?: "t" | "ctr" | "b" | "base" | "auto";
  readonly tabStops?: { readonly pos: number; readonly algn: "l" | "ctr" | "r" | "dec" }[];
  readonly defTabSz?: number;
  readonly eaLnBrk?: boolean;
  /**
   * How text would look that somebody typed at the paragraph's end. An empty paragraph is
   * as high as this.
   */
  readonly endRunProperties?: Partial<Omit<SlideTextRun, "type" | "text">>;
}

export type Bullet =
  | { readonly type: "none" }
  | { readonly type: "inherit" }
  | ({ readonly type: "char"; readonly char: string } & BulletLook)
  | ({ readonly type: "autoNum"; readonly numType: string; readonly startAt?: number } & BulletLook)
  | {
      readonly type: "blip";
      readonly imagePath: string;
      readonly mimeType: string;
      readonly sizePts?: number;
      readonly sizePct?: number;
    };
export interface BulletLook {
  readonly fontFamily?: string;
  readonly color?: string;
  readonly sizePts?: number;
  readonly sizePct?: number;
}

export type SlideRun = SlideTextRun | SlideBreak | SlideMath;
export interface SlideTextRun {
  readonly type: "text";
  readonly text: string;
  readonly fieldType?: string;
  readonly fontSize?: number;
  readonly fontFamily?: string;
  /**
   * Letters choose their font by script: East Asian, complex script, symbol, or else
   * `fontFamily`.
   */
  readonly fontFamilyEa?: string;
  readonly fontFamilyCs?: string;
  readonly fontFamilySym?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly caps?: "all" | "small" | "none";
  readonly lang?: string;
  readonly color?: string;
  /** Letters can be filled as shapes are. This wins over `color`. */
  readonly glyphFill?: Fill;
  readonly patternFill?: PatternFill;
  readonly noFill?: boolean;
  readonly outline?: Line;
  readonly highlight?: string;
  readonly glow?: Glow;
  readonly shadow?: Shadow;
  readonly reflection?: Reflection;
  readonly underline?: boolean;
  readonly underlineStyle?: string;
  readonly underlineColor?: string;
  readonly underlineFill?: Fill;
  readonly underlineLine?: { readonly width: number; readonly fill?: Fill };
  readonly underlineLineNoFill?: boolean;
  readonly strikethrough?: boolean;
  readonly strikeDouble?: boolean;
  readonly letterSpacing?: number;
  readonly baseline?: number;
  readonly hyperlink?: DrawingLink;
  /**
   * The link keeps the colour of its text. Others have the colour that the theme gives to
   * links.
   */
  readonly hyperlinkUsesTextFill?: boolean;
}
export interface SlideBreak {
  readonly type: "break";
  readonly fontSize?: number;
  readonly fontFamily?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
}
export interface SlideMath {
  readonly type: "math";
  readonly nodes: readonly MathNode[];
  readonly display: boolean;
  /** Where an equation stands that has its line to itself; in the middle, where nothing is said. */
  readonly side?: "left" | "right" | undefined;
  readonly fontSize?: number;
  readonly color?: string;
  readonly fallbackText?: string;
}
