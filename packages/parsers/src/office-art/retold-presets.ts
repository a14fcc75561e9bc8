// Presets of newer files that a converter retold as points and formulas, without the space that
// they run over and with its larger numbers cut off. The outline can't be worked out from them,
// but what is left of them differs from preset to preset.

import { resolvePresetAdjustments } from "@orvane/core/drawingml/preset-guides";
import { readArtSteps, spaceOf } from "./art-path.ts";
import type { ArtProperties } from "./art-properties.ts";

export interface RetoldPreset {
  readonly name: string;
  readonly guides: readonly (readonly [name: string, value: number])[];
}

export function retoldPresetOf(properties: ArtProperties): RetoldPreset | undefined {
  const steps = spaceOf(properties) ? undefined : readArtSteps(properties);
  const name = steps && namesByMark().get(markOf([steps.path, ...steps.formulas].join()));
  const definition = name && resolvePresetAdjustments(name.toLowerCase())?.definition;
  if (!definition) return undefined;
  const guides = definition.adj.map(
    (guide, index) => [guide.name, properties.adjustment(index) ?? guide.value] as const,
  );
  return { name, guides };
}

/** Leaves out the numbers that depend on the size of the shape. */
function markOf(steps: string): string {
  let mark = 0x811c9dc5;
  for (const letter of steps.replace(/(?<![@#\d])-?\d{3,}/g, "")) {
    mark = Math.imul(mark ^ letter.charCodeAt(0), 0x01000193);
  }
  return (mark >>> 0).toString(36);
}

let known: ReadonlyMap<string, string> | undefined;

function namesByMark(): ReadonlyMap<string, string> {
  known ??= new Map(
    Array.from(marks.matchAll(/(\w+) (\w+)/g), ([, name = "", mark = ""]) => [mark, name]),
  );
  return known;
}

/** Each preset with its mark. */
const marks = `accentBorderCallout1 ze9ur1 accentBorderCallout2 96tl5g accentBorderCallout3 1hrt8b7
accentCallout1 o851fg accentCallout2 sgsncl accentCallout3 1l2xgi6 actionButtonBackPrevious erfdxv
actionButtonBeginning pzmadr actionButtonBlank 1v1r4nn actionButtonDocument e4vyph
actionButtonEnd eq1opa actionButtonForwardNext 1iz48ei actionButtonHelp 1elggn5
actionButtonHome 1rtscn3 actionButtonInformation 1xnk85v actionButtonMovie dgef1k
actionButtonReturn 28t3td actionButtonSound 15pp0d3 arc 7ufg3k bentArrow crbx9f
bentConnector2 mirf88 bentConnector3 v3ds8n bentConnector4 1pfxif5 bentConnector5 f21v2g
bentUpArrow 1yl658o bevel 1x96wvy blockArc 2yjc9a borderCallout1 wc97bj borderCallout2 gecchu
borderCallout3 1xgbcj9 bracePair 1vo8kja bracketPair 1gc2h1d callout1 3t16ac callout2 o4dkyh
callout3 11fal3y can 1e04jnw chartPlus 1n2fp1 chartStar 1jsk4hr chartX bdkw0f chevron czhrw5
chord 171831 circularArrow 4jtmvh cloud ruwgq9 cloudCallout 16vo39p corner 4pe02x
cornerTabs j09l4k cube 1mu9qzd curvedConnector2 kl2ssu curvedConnector3 178jo58
curvedConnector4 1wil7au curvedConnector5 yqswll curvedDownArrow k3tbai curvedLeftArrow qe3rc3
curvedRightArrow qqxp7v curvedUpArrow 1a8ioco decagon 1dkvixj diagStripe 15snk30 diamond jniuwc
dodecagon 4x3vx4 donut 161y0kh doubleWave 186e3lq downArrow bchrl6 downArrowCallout zvhml9
ellipse dils6m ellipseRibbon 1laj59c ellipseRibbon2 1r1e01p flowChartAlternateProcess htr04t
flowChartCollate 125qyg6 flowChartDecision 1049as3 flowChartDelay 1wycegg flowChartDisplay 1jqs55c
flowChartDocument 1rgd035 flowChartExtract 12whtgg flowChartInputOutput t5j3ps
flowChartInternalStorage igp6i1 flowChartMagneticDisk 1luqj2u flowChartMagneticDrum 1s0vm9a
flowChartMagneticTape k0usl2 flowChartManualInput 1oss0g4 flowChartManualOperation pprdwz
flowChartMerge 11sesw6 flowChartMultidocument 1foieub flowChartOfflineStorage 1127g1f
flowChartOffpageConnector 1k0vk7g flowChartOnlineStorage 1smmy6p flowChartOr x13mbr
flowChartPredefinedProcess o0sic4 flowChartPreparation 1k0efnk flowChartProcess pjra31
flowChartPunchedCard 1yjc27e flowChartPunchedTape 1xxo9gx flowChartSort 1vezg7y
flowChartSummingJunction jeggu0 flowChartTerminator 1j9y5nd foldedCorner gercrd frame ej7i1j
funnel 1ir8n20 gear6 qk7lca gear9 o1ai9x halfFrame zu8tzk heart 1p0vrwd heptagon oae0ee
hexagon pmtmft homePlate 8fprso horizontalScroll 1jqkk5b irregularSeal1 c2lhcq
irregularSeal2 1da7og3 leftArrow rqsog0 leftArrowCallout oy03p0 leftBrace 1r8u7wu
leftBracket zwlkjw leftCircularArrow 13szsfo leftRightArrow 1dyq34t leftRightArrowCallout zmvckr
leftRightCircularArrow 17c91hn leftRightRibbon 1s2t9u9 leftRightUpArrow xhpen8 leftUpArrow 1bs7s4i
lightningBolt 15f197i lineInv 6heszk mathDivide jdbfqk mathEqual 91zqi8 mathMinus 119qflp
mathMultiply 1xr9tcs mathNotEqual bq2e4q mathPlus espx5s moon 1va4f29 noSmoking yy509r
nonIsoscelesTrapezoid k51l1u notchedRightArrow nwkx0j octagon 76elke parallelogram l0blub
pentagon oyn2dk pie 1qth893 pieWedge bbcfe8 plaque 155vqjx plaqueTabs jr5zlr plus rvwkua
quadArrow 194ek7y quadArrowCallout jaz8kj ribbon kg7jy5 ribbon2 41dyom rightArrow 1tki1nm
rightArrowCallout xxt8ap rightBrace 1c8mkso rightBracket 187s0md round1Rect 1dzso11
round2DiagRect 1o0nre1 round2SameRect awk4ka roundRect yqrhhb rtTriangle ehvjow smileyFace 17q2n6t
snip1Rect 1p3ljbj snip2DiagRect 137u6wa snip2SameRect kyrzqm snipRoundRect 1ndxbov
squareTabs 13fds6q star10 kpyfn5 star12 1wzygqi star16 1ce8www star24 1eurek3 star32 11n7irq
star4 1elphid star5 1ocpb7x star6 10705cw star7 1vf8iyq star8 12ft43x straightConnector1 1cqt0a0
stripedRightArrow dcim8f sun 15ewosu swooshArrow 1b3mxk6 teardrop 14bpsak trapezoid 7b90uq
triangle oupl7l upArrow ymexgc upArrowCallout fj3w8c upDownArrow dt6z9c upDownArrowCallout qp57d7
uturnArrow 1a0v0cb verticalScroll lfcuuf wave 1e93je wedgeEllipseCallout jfpiz2
wedgeRectCallout 6lwric wedgeRoundRectCallout ox7w6x`;
