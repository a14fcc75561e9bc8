// Outlines go by number here, and by name in newer files.

const names = `- rect roundRect ellipse diamond triangle rtTriangle parallelogram trapezoid hexagon
octagon plus star5 rightArrow rightArrow homePlate cube wedgeRoundRectCallout star16 arc
line plaque can donut rect octagon hexagon rect rect ellipse
rect ellipse straightConnector1 bentConnector2 bentConnector3 bentConnector4 bentConnector5 curvedConnector2 curvedConnector3 curvedConnector4
curvedConnector5 callout1 callout2 callout3 accentCallout1 accentCallout2 accentCallout3 borderCallout1 borderCallout2 borderCallout3
accentBorderCallout1 accentBorderCallout2 accentBorderCallout3 ribbon ribbon2 chevron pentagon noSmoking star8 star16
star32 wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout wave foldedCorner leftArrow downArrow upArrow leftRightArrow
upDownArrow irregularSeal1 irregularSeal2 lightningBolt heart rect quadArrow leftArrowCallout rightArrowCallout upArrowCallout
downArrowCallout leftRightArrowCallout upDownArrowCallout quadArrowCallout bevel leftBracket rightBracket leftBrace rightBrace leftUpArrow
bentUpArrow bentArrow star24 stripedRightArrow notchedRightArrow blockArc smileyFace verticalScroll horizontalScroll circularArrow
circularArrow uturnArrow curvedRightArrow curvedLeftArrow curvedUpArrow curvedDownArrow cloudCallout ellipseRibbon ellipseRibbon2 flowChartProcess
flowChartDecision flowChartInputOutput flowChartPredefinedProcess flowChartInternalStorage flowChartDocument flowChartMultidocument flowChartTerminator flowChartPreparation flowChartManualInput flowChartManualOperation
flowChartConnector flowChartPunchedCard flowChartPunchedTape flowChartSummingJunction flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge flowChartOfflineStorage
flowChartOnlineStorage flowChartMagneticTape flowChartMagneticDisk flowChartMagneticDrum flowChartDisplay flowChartDelay textPlain textStop textTriangle textTriangleInverted
textChevron textChevronInverted textRingInside textRingOutside textArchUp textArchDown textCircle textButton textArchUpPour textArchDownPour
textCirclePour textButtonPour textCurveUp textCurveDown textCascadeUp textCascadeDown textWave1 textWave2 textDoubleWave1 textWave4
textInflate textDeflate textInflateBottom textDeflateBottom textInflateTop textDeflateTop textDeflateInflate textDeflateInflateDeflate textFadeRight textFadeLeft
textFadeUp textFadeDown textSlantUp textSlantDown textCanUp textCanDown flowChartAlternateProcess flowChartOffpageConnector callout1 accentCallout1
borderCallout1 accentBorderCallout1 leftRightUpArrow sun moon bracketPair bracePair star4 doubleWave actionButtonBlank
actionButtonHome actionButtonHelp actionButtonInformation actionButtonForwardNext actionButtonBackPrevious actionButtonEnd actionButtonBeginning actionButtonReturn actionButtonDocument actionButtonSound
actionButtonMovie rect rect`.split(/\s+/);

/** Word art stretches its text along one of these; its own ground is never painted. */
export function isTextKind(kind: number): boolean {
  // Both bounds are places in the list above and belong to the range: 136 is textPlain and 175 is
  // textCanDown. Their neighbours, flowChartDelay at 135 and flowChartAlternateProcess at 176, are
  // ordinary outlines. A word added to or taken from the list before them would shift the names
  // but not these numbers, and readWordArt, which needs both a name and this test, would then bend
  // text along the wrong preset.
  return kind >= 136 && kind <= 175;
}

/** Undefined for a shape with an outline of its own. */
export function presetNameOf(kind: number): string | undefined {
  // The number is used as a place in the list, so the dash at the front holds place 0 and keeps
  // rect at 1. Without the check for 0 that dash would come back as a name. Numbers past the last
  // word, at 202, find nothing and give undefined as well, so callers have one case to handle. A
  // name doesn't lead back to one number: 13 and 14 are both rightArrow, and 75, the kind of
  // pictures, is rect like 1.
  return kind === 0 ? undefined : names[kind];
}
