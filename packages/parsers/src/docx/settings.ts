// The settings of a document that its layout depends on. What a file does not state stays
// unstated: the engine tells a missing compatibility mode from any number.

import type { DocSettings } from "@orvane/core/models/word-document";
import { oneOf } from "../drawing/measures.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { isOn, propertyValue, switchOf, twipsAttribute } from "./word-values.ts";

/**
 * Each name serves twice: with "w:" before it as the element directly under the root, and as the
 * key in the result.
 */
const layoutSwitches = [
  "bookFoldPrinting",
  "bookFoldRevPrinting",
  "printTwoOnOne",
  "gutterAtTop",
  "mirrorMargins",
  "bordersDoNotSurroundHeader",
  "bordersDoNotSurroundFooter",
  "strictFirstAndLastChars",
] as const;

/**
 * These stand under w:compat instead, and their keys pass through recordNames, which changes two
 * of them.
 */
const compatibilitySwitches = [
  "lineWrapLikeWord6",
  "doNotSuppressIndentation",
  "ww11IndentRules",
  "doNotUseIndentAsNumberingTabStop",
  "noTabHangInd",
  "doNotUseHTMLParagraphAutoSpacing",
  "adjustLineHeightInTable",
  "useFELayout",
  "balanceSingleByteDoubleByteWidth",
  "ulTrailSpace",
  "doNotExpandShiftReturn",
] as const;

/** Records spell a few names in their own way. */
const recordNames: Readonly<Partial<Record<string, keyof DocSettings>>> = {
  doNotUseHTMLParagraphAutoSpacing: "doNotUseHtmlParagraphAutoSpacing",
  useFELayout: "useFeLayout",
};

/**
 * Switches that are off get no key, so off and not stated look alike in the result. A document
 * without settings gives undefined rather than an empty record.
 */
export function readSettings(root: XmlElement | undefined): DocSettings | undefined {
  if (!root) return undefined;
  // A mode of 0 stands for none stated, and the key is then left out altogether.
  const mode = compatibilityMode(root);
  // The justification of formulas lies two levels down and in the "m:" names, its value included,
  // so propertyValue is not used for it.
  const justification = attribute(child(child(root, "m:mathPr"), "m:defJc"), "m:val");
  return {
    ...(mode > 0 && { compatibilityMode: mode }),
    defaultTabStop: twipsAttribute(child(root, "w:defaultTabStop"), "w:val") || undefined,
    characterSpacingControl: oneOf(propertyValue(root, "w:characterSpacingControl"), [
      "doNotCompress",
      "compressPunctuation",
      "compressPunctuationAndJapaneseKana",
    ]),
    noLineBreaksBefore: propertyValue(root, "w:noLineBreaksBefore"),
    noLineBreaksAfter: propertyValue(root, "w:noLineBreaksAfter"),
    mathDefJc: oneOf(justification, ["left", "right", "center", "centerGroup"]),
    ...Object.fromEntries(
      layoutSwitches.filter((name) => switchOf(root, `w:${name}`)).map((name) => [name, true]),
    ),
    ...Object.fromEntries(
      compatibilitySwitches
        .filter((name) => hasCompatibility(root, name))
        .map((name) => [recordNames[name] ?? name, true]),
    ),
    enableOpenTypeFeatures: isSettingOn(root, "enableOpenTypeFeatures") || undefined,
  };
}

/**
 * Looks for an element of its own under w:compat, the older form; settings in pairs go through
 * compatibilitySetting. A missing element counts as off.
 */
export function hasCompatibility(root: XmlElement | undefined, name: string): boolean {
  return isOn(child(child(root, "w:compat"), `w:${name}`)) ?? false;
}

/** The year's generation of word processors whose rules hold; 0 where none is stated. */
export function compatibilityMode(root: XmlElement | undefined): number {
  // A missing value and one that is no number both become NaN, which the fallback turns into 0;
  // "15" gives 15.
  return Number(compatibilitySetting(root, "compatibilityMode")) || 0;
}

/** Newer settings are pairs of a name and a value. */
function compatibilitySetting(root: XmlElement | undefined, name: string): string | undefined {
  // Where a name occurs twice, the first entry holds. The comparison is exact, capitals included.
  const setting = childrenOf(child(root, "w:compat"), "w:compatSetting").find(
    (element) => attribute(element, "w:name") === name,
  );
  return attribute(setting, "w:val");
}

/**
 * Only these three spellings mean on. A missing setting is off, and so is "True".
 */
export function isSettingOn(root: XmlElement | undefined, name: string): boolean {
  const value = compatibilitySetting(root, name);
  return value === "1" || value === "true" || value === "on";
}
