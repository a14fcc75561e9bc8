// The rules of layout that depend on a document's compatibility mode and its old
// compatibility flags. Derived once for each document; every other file asks this
// record and never the settings.

export interface CompatSwitches {
  /**
   * No field is optional: an object literal of this type that leaves one out does not compile, so
   * a new switch has to be decided wherever the record is written out.
   */
  readonly pageWideFootnoteArea: boolean;
  readonly pageWideEndnoteArea: boolean;
  readonly perColumnFootnoteBands: boolean;
  /**
   * Both values are non-empty strings and therefore truthy: compare with the value, since a plain
   * truth test takes "pre-mode15" for "mode15".
   */
  readonly headerFooterDisplayedExtent: "pre-mode15" | "mode15";
  readonly storyNarrowedBandRowFirstUnit: boolean;
  readonly continuousSectionKeepsFootnotePage: boolean;
  readonly footnoteLayoutLikeWW8: boolean;
  readonly pageBreakBeforeSuppressesTopSpacing: boolean;
  readonly additiveParagraphGap: boolean;
  readonly leadingColumnBreakLine: boolean;
  /**
   * The type does not tie this to the next switch: one may be true while the other is false, so
   * test the one that is meant.
   */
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
  /**
   * Nothing in the type makes this follow from the switch above it; code that needs both has to
   * test both.
   */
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
  /**
   * Three cases, and "never" is as truthy as "always", so this can't be read as on and off.
   */
  readonly latinInterwordXavgFloor: "always" | "never" | "without-explicit-kerning";
  readonly compressedSpaceLineFitMode: boolean;
  readonly firstOwnerClosingPairAdvance: boolean;
  readonly characterSpacingKeepsPunctuationCells: boolean;
  readonly gridRightIndentPitchAlignment: boolean;
  /**
   * "unmeasured" stands beside the two values for modes: a test for "mode15" alone lumps it with
   * "earlier".
   */
  readonly cjkClosingMarkHangProfile: "mode15" | "earlier" | "unmeasured";
  readonly paragraphOffJapaneseLineEdges: boolean;
  readonly paragraphOffThaiLineEdges: boolean;
  readonly adjustLineHeightInTable: boolean;
  readonly useFeLayout: boolean;
  readonly balanceSingleByteDoubleByteWidth: boolean;
  readonly lineWrapLikeWord6: boolean;
  readonly ulTrailSpace: boolean;
  readonly doNotExpandShiftReturn: boolean;
}
