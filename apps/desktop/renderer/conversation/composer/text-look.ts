// What has to be the same in two elements so that their letters stand in the same places.

const mirrored = [
  "boxSizing",
  "fontFamily",
  "fontSize",
  "fontWeight",
  "fontStyle",
  "fontVariant",
  "fontStretch",
  "fontFeatureSettings",
  "fontVariationSettings",
  "fontKerning",
  "lineHeight",
  "letterSpacing",
  "wordSpacing",
  "textTransform",
  "textIndent",
  "textRendering",
  "tabSize",
  "whiteSpace",
  "wordBreak",
  "overflowWrap",
  "lineBreak",
  "hyphens",
  "direction",
  "unicodeBidi",
  "textAlign",
  "paddingTop",
  "paddingRight",
  "paddingBottom",
  "paddingLeft",
  "borderTopWidth",
  "borderRightWidth",
  "borderBottomWidth",
  "borderLeftWidth",
] as const;

export function takeTextLook({ style }: HTMLElement, look: CSSStyleDeclaration): void {
  for (const name of mirrored) style[name] = look[name];
  style.borderStyle = "solid";
  style.borderColor = "transparent";
}
