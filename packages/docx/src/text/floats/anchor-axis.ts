// Where an anchored object stands along one axis: by an offset, a share of the frame or
// an alignment in it. Odd pages are bound at their left edge, so their inside is left.
// Points, in the coordinates of the frames.

import type { AnchorAcquisition, AnchorAxis } from "@orvane/core/models/word-drawings";
import type {
  AnchorFrames,
  AnchorReferenceFrame,
  ResolvedAnchorAxis,
} from "../../anchors/anchor-records.ts";
import type { RectPt } from "../rects.ts";
import type { AnchorProblem } from "./anchor-problem.ts";

type AxisName = "horizontal" | "vertical";
type Alignment = Extract<AnchorAxis["choice"], { readonly kind: "align" }>["value"];
type Side = "leading" | "center" | "trailing";

/**
 * Works in three steps: the frame's name becomes an interval, the choice becomes an origin in it,
 * and `resolved` lets only a finite number through. A problem is returned, not thrown, and the
 * first one found is the one reported.
 */
export function resolveAnchorAxis(
  axis: AxisName,
  anchor: Pick<AnchorAcquisition, AxisName | "parentEffectExtent">,
  sizePt: number,
  frames: AnchorFrames,
): ResolvedAnchorAxis | { readonly problem: AnchorProblem } {
  const { relativeFrom, relativeFromStatus, choice } = anchor[axis];
  const failed = (code: AnchorProblem["code"], member: string, message: string) => ({
    problem: { code, path: `${axis}.${member}`, message },
  });
  // The name and its status are separate fields, so both are tested; after this the name is a
  // string, as `baseInterval` needs.
  if (relativeFrom === null || relativeFromStatus === "missing") {
    return failed("missing-relative-from", "relativeFrom", `${axis} relativeFrom is required`);
  }
  // A bad status and an unknown name both end without a base, and so with the same code.
  const base =
    relativeFromStatus === "valid" ? baseInterval(axis, relativeFrom, frames) : undefined;
  if (!base) {
    return failed("invalid-relative-from", "relativeFrom", `${axis} relativeFrom is invalid`);
  }
  // Checks the sum and not the choice alone, because a frame, an extent or the size can also make
  // it NaN or infinite.
  const resolved = (originPt: number, pageDependent = base.pageDependent) =>
    Number.isFinite(originPt)
      ? { relativeFrom, referenceFrame: base.referenceFrame, originPt, pageDependent }
      : failed("invalid-axis-value", "choice", "resolved origin is not finite");

  const { leadingPt, trailingPt } = effectExtent(axis, anchor.parentEffectExtent);
  switch (choice.kind) {
    case "offset":
      // An offset places the object's own edge, so the effect extent is not added, unlike in the
      // next two cases.
      return resolved(base.startPt + choice.valuePt);
    case "percent":
      // In a margin from 80 to 700 a share of 0.5 gives 80 + 310 = 390, and the leading extent is
      // added to that.
      return resolved(base.startPt + choice.fraction * (base.endPt - base.startPt) + leadingPt);
    case "align": {
      const { value } = choice;
      const isMirrored = value === "inside" || value === "outside";
      // Header and footer distances narrow the page only for inside and outside on the vertical
      // axis; top and bottom still go to the page's edges.
      const bands = axis === "vertical" && relativeFrom === "page" && isMirrored;
      const { headerPt, footerPt } = (bands && frames.pageBandDistances) || noBands;
      const first = base.startPt + headerPt + leadingPt;
      // Lies before `first` when the object is longer than its interval. The centre is still the
      // middle of the two, so such an object sticks out equally at both ends.
      const last = base.endPt - footerPt - trailingPt - sizePt;
      const origins = { leading: first, center: (first + last) / 2, trailing: last };
      // Inside and outside depend on the parity even in a frame that does not, so either reason
      // sets the flag; with neither it stays undefined.
      return resolved(
        origins[alignedSide(value, frames.pageParity)],
        isMirrored || base.pageDependent,
      );
    }
    case "missing":
      return failed("missing-axis-choice", "choice", `${axis} choice is required`);
    case "invalid":
      return failed("invalid-axis-choice", "choice", `${axis} choice is invalid`);
  }
}

const noBands = { headerPt: 0, footerPt: 0 };

/** The side that an alignment means on this page. */
export function alignedSide(alignment: Alignment, pageParity: AnchorFrames["pageParity"]): Side {
  switch (alignment) {
    case "left":
    case "top":
      return "leading";
    case "right":
    case "bottom":
      return "trailing";
    case "center":
      return "center";
    // Holds for the vertical axis too: on an odd page inside means the top.
    case "inside":
      return pageParity === "odd" ? "leading" : "trailing";
    case "outside":
      return pageParity === "odd" ? "trailing" : "leading";
  }
}

interface BaseInterval {
  readonly startPt: number;
  readonly endPt: number;
  readonly referenceFrame: AnchorReferenceFrame;
  /**
   * Set where the interval itself differs between odd and even pages, so that a caller knows the
   * origin holds for this parity only.
   */
  readonly pageDependent?: true;
}

/** How long a frame is along one axis: sizes may be a share of it. */
export function frameLength(
  axis: AxisName,
  relativeFrom: string,
  frames: AnchorFrames,
): number | undefined {
  const base = baseInterval(axis, relativeFrom, frames);
  // An unknown name gives undefined but a frame without length gives 0, so callers have to tell
  // the two apart.
  return base && base.endPt - base.startPt;
}

/**
 * Each name is also a key of `AnchorFrames`, which lets `baseInterval` read the rectangle by it. A
 * name of the other axis, such as "line" on the horizontal one, is found neither here nor in the
 * switch below.
 */
const referenceFrames = {
  horizontal: ["page", "margin", "column", "character"],
  vertical: ["page", "margin", "paragraph", "line"],
} as const;

function baseInterval(
  axis: AxisName,
  relativeFrom: string,
  frames: AnchorFrames,
): BaseInterval | undefined {
  const along = ({ xPt, yPt, widthPt, heightPt }: RectPt) =>
    axis === "horizontal"
      ? { startPt: xPt, endPt: xPt + widthPt }
      : { startPt: yPt, endPt: yPt + heightPt };
  const referenceFrame = referenceFrames[axis].find((name) => name === relativeFrom);
  if (referenceFrame) return { ...along(frames[referenceFrame]), referenceFrame };

  const page = along(frames.page);
  const margin = along(frames.margin);
  // The strips between page and margin. With a page from 0 to 600 and a margin from 70 to 520 they
  // are 0 to 70 and 520 to 600.
  const before = { startPt: page.startPt, endPt: margin.startPt, referenceFrame: "page" } as const;
  const behind = { startPt: margin.endPt, endPt: page.endPt, referenceFrame: "page" } as const;
  const isOdd = frames.pageParity === "odd";
  switch (relativeFrom) {
    case "leftMargin":
    case "topMargin":
      return before;
    case "rightMargin":
    case "bottomMargin":
      return behind;
    case "insideMargin":
      return { ...(isOdd ? before : behind), pageDependent: true };
    case "outsideMargin":
      return { ...(isOdd ? behind : before), pageDependent: true };
    default:
      return undefined;
  }
}

function effectExtent(axis: AxisName, extent: AnchorAcquisition["parentEffectExtent"]) {
  // An extent with any other status counts as 0, so a bad one does not fail the whole axis.
  const valid = (lengthPt: number, status: string) => (status === "valid" ? lengthPt : 0);
  return axis === "horizontal"
    ? {
        leadingPt: valid(extent.leftPt, extent.leftStatus),
        trailingPt: valid(extent.rightPt, extent.rightStatus),
      }
    : {
        leadingPt: valid(extent.topPt, extent.topStatus),
        trailingPt: valid(extent.bottomPt, extent.bottomStatus),
      };
}
