// Presets of newer files that a converter retold as points and formulas, without the space that
// they run over and with its larger numbers cut off. The outline can't be worked out from them,
// but what is left of them differs from preset to preset.

import { resolvePresetAdjustments } from "@orvane/core/drawingml/preset-guides";
import { once } from "@orvane/core/once";
import type { VmlOutline } from "../vml/vml-path.ts";
import { readArtSteps, spaceOf } from "./art-path.ts";
import type { ArtProperties } from "./art-properties.ts";

/**
 * A preset found again by its mark, with a value for each guide that its definition lists, in the
 * order of that definition.
 */
export interface RetoldPreset {
  readonly name: string;
  readonly guides: readonly (readonly [name: string, value: number])[];
}

/**
 * Goes from the stored steps to a mark, from the mark to a name, and from the name to the
 * definition with its guides. A miss at any of these stages gives undefined.
 */
export function retoldPresetOf(properties: ArtProperties): RetoldPreset | undefined {
  // A shape that states its space is not one of these, so its steps aren't even read.
  const steps = spaceOf(properties) ? undefined : readArtSteps(properties);
  const name = steps && namesByMark().get(markOf(steps));
  // The definition is looked up in lower case, while the name that is returned keeps the capitals
  // of the table.
  const definition = name && resolvePresetAdjustments(name.toLowerCase())?.definition;
  if (!definition) return undefined;
  // Stored adjustments have no names and are matched by position: the one at index 0 belongs to
  // the first guide. One that is missing falls back to the preset's own value, but a stored 0
  // counts as stated.
  const guides = definition.adj.map(
    (guide, index) => [guide.name, properties.adjustment(index) ?? guide.value] as const,
  );
  return { name, guides };
}

/** The numbers in the formulas depend on the size of the shape. */
function markOf({ path, formulas }: Pick<VmlOutline, "path" | "formulas">): string {
  // Start value and multiplier are those of the 32-bit FNV-1a hash. The marks in the table hold
  // only for this exact calculation, so a change to it, or to the text that goes in, needs a new
  // table.
  let mark = 0x811c9dc5;
  for (const letter of path + formulas.join().replace(/(?<![@#\d])\d+/g, "")) {
    // A plain product can pass 2^53 and lose its low bits, which imul keeps.
    mark = Math.imul(mark ^ letter.charCodeAt(0), 0x01000193);
  }
  // The product is signed, and a negative one would be written with a minus sign that the table's
  // pattern can't match. Made unsigned, -1 becomes 4294967295 and is written "1z141z3".
  return (mark >>> 0).toString(36);
}

/**
 * Built on first use, when the table further down has its value. The pattern wants a single space
 * between name and mark, so lines of the table may break only between pairs; a break inside one
 * would pair a mark with the next name. If two presets had the same mark, the later one would win.
 */
const namesByMark = once(
  () =>
    new Map(Array.from(marks.matchAll(/(\w+) (\w+)/g), ([, name = "", mark = ""]) => [mark, name])),
);

/** Each preset with its mark. */
const marks = `accentBorderCallout1 1dmdj3v accentBorderCallout2 ajatno accentBorderCallout3 1swp503
accentCallout1 pw1w0o accentCallout2 16bdhgv accentCallout3 1m6gnoo
actionButtonBackPrevious g7zgyg actionButtonBeginning 1nyk39f actionButtonBlank mkisml
actionButtonDocument 9tf4lw actionButtonEnd wmaiyg actionButtonForwardNext 139oeph
actionButtonHelp 1ej8qa actionButtonHome do1m7a actionButtonInformation kk0tw3
actionButtonMovie k5ueks actionButtonReturn 1ju2isp actionButtonSound 1cppcim arc rd9ooh
bentArrow 1wv6643 bentConnector2 1xiucvs bentConnector3 1fhvi1c bentConnector4 x14at3
bentConnector5 1y0bmvn bentUpArrow 78gaw5 bevel ejxe6s blockArc 1rirkr0 borderCallout1 1twrtfd
borderCallout2 1jvvjhy borderCallout3 1s5298p bracePair hciksq bracketPair v7uak5 callout1 1xon1u8
callout2 1i1ul3n callout3 1yw31i0 can 1gtag5g chartPlus 1n2fp1 chartStar 1jsk4hr chartX bdkw0f
chevron 1c5gtr1 chord 1ge6r3g circularArrow my6kgc cloud 14bgux9 cloudCallout y7ea3g
corner 1f99p9d cornerTabs 14ady3j cube 1xo2hlx curvedConnector2 jybrx2 curvedConnector3 a154v
curvedConnector4 pbwu58 curvedConnector5 1hhy34m curvedDownArrow czq2k3 curvedLeftArrow cjl6f1
curvedRightArrow 6u6ewh curvedUpArrow naogyp decagon prmd3x diagStripe 1ouzkns diamond 1ya83r4
dodecagon am7k62 donut 1a92ioz doubleWave 1iy5663 downArrow wn9bfg downArrowCallout gdihm6
ellipse 1cvpxyr ellipseRibbon 1f56hr8 ellipseRibbon2 byh7vt flowChartAlternateProcess 1n9fs4v
flowChartCollate 1n5ac10 flowChartDecision z0t1vd flowChartDelay 1yyzb1m flowChartDisplay epzste
flowChartDocument 1ulr2a1 flowChartExtract 13o8he6 flowChartInputOutput 1u3wbrc
flowChartInternalStorage 1y5ki5f flowChartMagneticDisk 10czf13 flowChartMagneticDrum a56tpb
flowChartMagneticTape 1rigy1l flowChartManualInput ijewkm flowChartManualOperation 1t9j5ve
flowChartMerge 1wr0o8k flowChartMultidocument g28aeq flowChartOfflineStorage wps7dp
flowChartOffpageConnector 3s3hct flowChartOnlineStorage 1d46qhf flowChartOr 1svubmz
flowChartPredefinedProcess 1mc4hjo flowChartPreparation iazd8r flowChartProcess cov3xf
flowChartPunchedCard 1yz48to flowChartPunchedTape 4uz8c0 flowChartSort 1mjzpdq
flowChartSummingJunction 1h6sdv6 flowChartTerminator 1vqbgu0 foldedCorner kc38h1 frame 17z85j5
funnel t3tm00 gear6 b6p2gx gear9 1tol5xj halfFrame 1twl58c heart 1yd5lma heptagon 1nd4gra
hexagon ss89at homePlate mb6zmj horizontalScroll 1k6zivd irregularSeal1 16a9zux
irregularSeal2 m5zl2a leftArrow 16llo50 leftArrowCallout bepf59 leftBrace 1r6jgbd
leftBracket 6k8ujf leftCircularArrow 1332o leftRightArrow 3fah5h leftRightArrowCallout 5i2gtz
leftRightCircularArrow rrmyro leftRightRibbon 7bdkbk leftRightUpArrow pr72ul leftUpArrow 1c98hkj
lightningBolt sww8kt lineInv 19g3crk mathDivide 1ee6ovb mathEqual 1uzhx6j mathMinus 1s7fy1j
mathMultiply ap7uhh mathNotEqual 3et5ma mathPlus 2kgqm4 moon 19o4lib noSmoking 1o5az49
nonIsoscelesTrapezoid jnc04h notchedRightArrow dbqigx octagon 1jn0clx parallelogram 1s66qp
pentagon 1j59sre pie k0h7db pieWedge 18c9kon plaque 1hniwm4 plaqueTabs lz9x3x plus 1mn66nk
quadArrow 1c53kmu quadArrowCallout zlk72n ribbon 1wuu8cn ribbon2 1y0y5mg rightArrow 1u7p5l0
rightArrowCallout yodo5m rightBrace 11fj0yl rightBracket mc689w round1Rect 7nlt44
round2DiagRect c0okj2 round2SameRect 1izejyv roundRect vpbztc rtTriangle 1w6dn63
smileyFace 1empbpj snip1Rect 16mkift snip2DiagRect 1osspb5 snip2SameRect 1leyh0f
snipRoundRect c3ogvf squareTabs 1ejc7sl star10 6mhal7 star12 d5e224 star16 exblro star24 fkblxi
star32 5vjyy5 star4 z6kazl star5 39faef star6 1ullsr4 star7 13dsdt0 star8 1d26de9
straightConnector1 1sqcoko stripedRightArrow 1spv6nm sun 1fuu2u0 swooshArrow 1tmvph8
teardrop 1xjgskm trapezoid 1xdmfc2 triangle kiazlh upArrow 194vwps upArrowCallout g1bc79
upDownArrow znpkbv upDownArrowCallout 3iucbb uturnArrow gwu0kd verticalScroll 1kadzh5 wave 15qzn8y
wedgeEllipseCallout 5671q0 wedgeRectCallout vn6t0q wedgeRoundRectCallout 1oifbsg`;
