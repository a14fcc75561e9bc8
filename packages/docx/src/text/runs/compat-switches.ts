// The rules of layout that depend on a document's compatibility mode and its old
// compatibility flags. Derived once for each document; every other file asks this
// record and never the settings.

import type { DocSettings } from "@orvane/core/models/word-document";

/** Each switch turns one rule on. Where a rule is on is settled below. */
export interface CompatSwitches {
  /**
   * The footnotes of a page with columns stand below all of them, and not each below its
   * own column.
   */
  readonly pageWideFootnoteArea: boolean;
  /** Endnotes behind text in columns get columns of their own, below those of the text. */
  readonly pageWideEndnoteArea: boolean;
  /**
   * A section with columns may begin on a page that already has footnotes across its whole
   * width.
   */
  readonly continuousSectionKeepsFootnotePage: boolean;
  /** A paragraph that always begins a page loses the space above it. */
  readonly pageBreakBeforeSuppressesTopSpacing: boolean;
  /** The spaces of two paragraphs add up. Otherwise the larger one counts. */
  readonly additiveParagraphGap: boolean;
  /**
   * The empty line that holds a column break counts: a section below the columns keeps
   * clear of it.
   */
  readonly leadingColumnBreakLine: boolean;
  /** A table's first column takes no room if none of its rows has a cell there. */
  readonly tableOriginMeasuredMode: boolean;
  /**
   * The text in a table's first column is in line with the text above. The table's edge
   * hangs beside the column.
   */
  readonly tableOriginPlacementMode: boolean;
  /**
   * The table's edge itself is in line with the text above. This wins over
   * `tableOriginPlacementMode`.
   */
  readonly tableMode15Geometry: boolean;
  /** An indent makes a table narrower that finds its own width. */
  readonly autofitLeadingIndentBandMode: boolean;
  /** The outer cell margins of such a table hang beside the column. */
  readonly autofitOuterMarginsHangOutsideBand: boolean;
  /**
   * The space behind a plain label has the width that it has in a plain font, whatever the
   * label's own font is.
   */
  readonly numberingSpaceSuffixArialMode: boolean;
  /** A large label makes its line higher above the baseline only. */
  readonly textMarkerKeepsBodyDescent: boolean;
  /** All pieces of a paragraph's first row make room for its label, where a float cuts the row. */
  readonly textMarkerFirstLineUnionMode15: boolean;
  /**
   * Beside a float, the tab stop behind the label of a plain numbered paragraph moves along
   * with the line.
   */
  readonly numberedWindowFrame: boolean;
  /** Plain Latin lines whose height the author set are measured by their one font. */
  readonly specifiedTextLineBoxMode: boolean;
  /** The same holds for more lines, and places their baselines too. */
  readonly specifiedTextLineBoxMode15: boolean;
  /**
   * Lines of an exact height have their baseline at the same share of it when they run down
   * the page.
   */
  readonly verticalExactLineAxisMode15: boolean;
  /** A picture in the text gets at least the line height of the font that it stands in. */
  readonly inlinePictureAutoLeading: boolean;
  /** A line beside a float may give up the empty room that the grid puts below it. */
  readonly gridEdgeBesideFloatKeepsRelief: boolean;
  /** Objects that move with their text stay above the bottom margin. */
  readonly hostFloatBottomMarginDeferral: boolean;
  /** The empty room below a line on the grid needs no place beside a float. */
  readonly gridLineWrapBandExcludesTrailingLeading: boolean;
  /**
   * Justified lines are also stretched before a page break or column break, and distributed
   * ones between all their letters.
   */
  readonly lineEndJustificationBeforeMode15: boolean;
  /** Thai text is stretched in proportion to the widths of its letters. */
  readonly thaiDistributeProportionalSpread: boolean;
  /**
   * Each line whose Arabic letters are lengthened keeps the same share of its width free
   * for that.
   */
  readonly kashidaLineFitMode15: boolean;
  /** A justified line may narrow its spaces to take in one more word. */
  readonly justifiedInterwordCompression: boolean;
  /** An object stays alone on its line when the first word has to go below a float. */
  readonly preservePre15AnchorLine: boolean;
  /**
   * A line doesn't give way to the object that hangs on it, as long as the object's outline
   * doesn't touch its letters.
   */
  readonly mode14TightAnchor: boolean;
  /** Offsets in a column count from where the text beside a float begins. */
  readonly mode14ColumnLineStartOrigin: boolean;
  /**
   * Lines go down in steps beside an outline that text runs through. Otherwise they go
   * straight to where they first have room.
   */
  readonly throughWrapStepsLines: boolean;
  /** Two paragraphs share a box only if all their borders are the same. */
  readonly paragraphBorderBoxSplitsOnEdgeChange: boolean;
  /** Tab stops move along with a line that gives way to a float. */
  readonly tabDisplacedReadingFrame: boolean;
  /**
   * Tells which Latin text may have its spaces narrowed, where the document narrows
   * punctuation.
   */
  readonly latinInterwordXavgFloor: "always" | "never" | "without-explicit-kerning";
  /** Lines narrow their spaces to take in one more word, where the document narrows punctuation. */
  readonly compressedSpaceLineFitMode: boolean;
  /** East Asian closing marks that follow each other move together. */
  readonly firstOwnerClosingPairAdvance: boolean;
  /** East Asian punctuation keeps its full width, except in justified text. */
  readonly characterSpacingKeepsPunctuationCells: boolean;
  /** The right indent is rounded to whole characters of the grid. */
  readonly gridRightIndentPitchAlignment: boolean;
  /** Tells how many closing marks may hang over the end of a line. */
  readonly cjkClosingMarkHangProfile: "mode15" | "earlier" | "unmeasured";
  /** Lines in tables stand on the grid as well. */
  readonly adjustLineHeightInTable: boolean;
  /** All text on a grid is measured as East Asian text is. */
  readonly useFeLayout: boolean;
  /** Several spaces among East Asian text are widened to fit its characters. */
  readonly balanceSingleByteDoubleByteWidth: boolean;
  /** Lines never narrow their spaces. */
  readonly lineWrapLikeWord6: boolean;
  /** Text whose first line hangs has no tab stop where its other lines begin. */
  readonly noTabHangInd: boolean;
  /** Underlines go on below the spaces at the end of a line. */
  readonly ulTrailSpace: boolean;
  /** A justified line that ends with a line break is not stretched. */
  readonly doNotExpandShiftReturn: boolean;
}

/** Word processors of the years 2003 and 2007 to 2010 write 11, 12 and 14; 15 is what came after. */
export function deriveCompatSwitches(settings: DocSettings = {}): CompatSwitches {
  const mode = settings.compatibilityMode;
  const isAbsent = mode === undefined;
  const is15 = mode === 15;
  const isBelow15 = !isAbsent && mode < 15;
  const isPre15 = isAbsent || isBelow15;
  const isEarlier = isAbsent || mode === 11 || mode === 12 || mode === 14;
  const isKnown = is15 || (isEarlier && !isAbsent);
  const opensType = settings.enableOpenTypeFeatures ?? false;
  const wrapsLikeWord6 = settings.lineWrapLikeWord6 ?? false;
  const hasOwnIndentRules =
    settings.doNotSuppressIndentation ||
    settings.ww11IndentRules ||
    settings.doNotUseIndentAsNumberingTabStop ||
    settings.noTabHangInd;

  return {
    pageWideFootnoteArea: is15,
    pageWideEndnoteArea: is15,
    continuousSectionKeepsFootnotePage: is15,
    pageBreakBeforeSuppressesTopSpacing: is15,
    additiveParagraphGap: settings.doNotUseHtmlParagraphAutoSpacing ?? false,
    leadingColumnBreakLine: is15,
    tableOriginMeasuredMode: isKnown,
    tableOriginPlacementMode: isAbsent || isKnown,
    tableMode15Geometry: is15,
    autofitLeadingIndentBandMode: isAbsent || mode === 14 || is15,
    autofitOuterMarginsHangOutsideBand: isAbsent || mode === 14,
    numberingSpaceSuffixArialMode: isAbsent || mode === 14 || is15,
    textMarkerKeepsBodyDescent: isAbsent || mode === 12 || mode === 14 || is15,
    textMarkerFirstLineUnionMode15: is15,
    numberedWindowFrame: (isAbsent || mode === 12 || mode === 14) && !hasOwnIndentRules,
    specifiedTextLineBoxMode: mode === 14 || is15,
    specifiedTextLineBoxMode15: is15,
    verticalExactLineAxisMode15: is15,
    inlinePictureAutoLeading: is15,
    gridEdgeBesideFloatKeepsRelief: is15,
    hostFloatBottomMarginDeferral: is15,
    gridLineWrapBandExcludesTrailingLeading: is15,
    lineEndJustificationBeforeMode15: !is15,
    thaiDistributeProportionalSpread: isPre15,
    kashidaLineFitMode15: is15,
    justifiedInterwordCompression: is15,
    preservePre15AnchorLine: !is15,
    mode14TightAnchor: mode === 14,
    mode14ColumnLineStartOrigin: mode === 14,
    throughWrapStepsLines: is15,
    paragraphBorderBoxSplitsOnEdgeChange: is15,
    tabDisplacedReadingFrame: isPre15,
    latinInterwordXavgFloor: isBelow15
      ? mode === 14 || !opensType
        ? "always"
        : "never"
      : opensType || wrapsLikeWord6
        ? "never"
        : "without-explicit-kerning",
    compressedSpaceLineFitMode: isBelow15,
    firstOwnerClosingPairAdvance: isAbsent || isKnown,
    characterSpacingKeepsPunctuationCells: is15,
    gridRightIndentPitchAlignment: isPre15,
    cjkClosingMarkHangProfile: is15 ? "mode15" : isEarlier ? "earlier" : "unmeasured",
    adjustLineHeightInTable: settings.adjustLineHeightInTable ?? false,
    useFeLayout: settings.useFeLayout ?? false,
    balanceSingleByteDoubleByteWidth: settings.balanceSingleByteDoubleByteWidth ?? false,
    lineWrapLikeWord6: wrapsLikeWord6,
    noTabHangInd: settings.noTabHangInd ?? false,
    ulTrailSpace: settings.ulTrailSpace ?? false,
    doNotExpandShiftReturn: settings.doNotExpandShiftReturn ?? false,
  };
}

/** These hold for documents without settings. */
export const defaultCompatSwitches: CompatSwitches = deriveCompatSwitches();
