// The rules of layout that depend on a document's compatibility mode and its old
// compatibility flags. Derived once for each document; every other file asks this
// record and never the settings.

import type { DocSettings } from "@orvane/core/models/word-document";

export interface CompatSwitches {
  readonly pageWideFootnoteArea: boolean;
  readonly pageWideEndnoteArea: boolean;
  readonly continuousSectionKeepsFootnotePage: boolean;
  readonly pageBreakBeforeSuppressesTopSpacing: boolean;
  readonly additiveParagraphGap: boolean;
  readonly leadingColumnBreakLine: boolean;
  readonly tableOriginMeasuredMode: boolean;
  readonly tableOriginPlacementMode: boolean;
  readonly tableMode15Geometry: boolean;
  readonly autofitLeadingIndentBandMode: boolean;
  readonly autofitOuterMarginsHangOutsideBand: boolean;
  readonly numberingSpaceSuffixArialMode: boolean;
  readonly textMarkerKeepsBodyDescent: boolean;
  readonly textMarkerFirstLineUnionMode15: boolean;
  readonly numberedWindowFrame: boolean;
  readonly specifiedTextLineBoxMode: boolean;
  readonly specifiedTextLineBoxMode15: boolean;
  readonly verticalExactLineAxisMode15: boolean;
  readonly inlinePictureAutoLeading: boolean;
  readonly gridEdgeBesideFloatKeepsRelief: boolean;
  readonly hostFloatBottomMarginDeferral: boolean;
  readonly gridLineWrapBandExcludesTrailingLeading: boolean;
  readonly lineEndJustificationBeforeMode15: boolean;
  readonly thaiDistributeProportionalSpread: boolean;
  readonly kashidaLineFitMode15: boolean;
  readonly justifiedInterwordCompression: boolean;
  readonly preservePre15AnchorLine: boolean;
  readonly mode14TightAnchor: boolean;
  readonly mode14ColumnLineStartOrigin: boolean;
  readonly throughWrapStepsLines: boolean;
  readonly paragraphBorderBoxSplitsOnEdgeChange: boolean;
  readonly tabDisplacedReadingFrame: boolean;
  readonly latinInterwordXavgFloor: "always" | "never" | "without-explicit-kerning";
  readonly compressedSpaceLineFitMode: boolean;
  readonly firstOwnerClosingPairAdvance: boolean;
  readonly characterSpacingKeepsPunctuationCells: boolean;
  readonly gridRightIndentPitchAlignment: boolean;
  readonly cjkClosingMarkHangProfile: "mode15" | "earlier" | "unmeasured";
  readonly adjustLineHeightInTable: boolean;
  readonly useFeLayout: boolean;
  readonly balanceSingleByteDoubleByteWidth: boolean;
  readonly lineWrapLikeWord6: boolean;
  readonly noTabHangInd: boolean;
  readonly ulTrailSpace: boolean;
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
