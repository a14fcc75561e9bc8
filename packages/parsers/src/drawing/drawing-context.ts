// What drawing markup needs to be understood: the theme, what its colour roles stand
// for, and where its pictures lie. Styles come from the theme but are used elsewhere,
// so markup often travels together with the context that it has to be read in.

import type { OfficeParts } from "../package/office-package.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ColorContext, readColor } from "./colours.ts";
import type { Theme } from "./theme.ts";

export interface StoredPicture {
  readonly imagePath: string;
  readonly mimeType: string;
}

/**
 * Finds a picture by its relationship id, among the relationships of one part. Pictures
 * outside of the file are never found.
 */
export type PictureFinder = (id: string | undefined) => StoredPicture | undefined;

export interface DrawingContext extends ColorContext {
  readonly theme: Theme;
  readonly findPicture: PictureFinder;
  readonly findThemePicture: PictureFinder;
}

export function drawingContext(
  theme: Theme,
  colorMap: ReadonlyMap<string, string>,
  findPicture: PictureFinder,
  findThemePicture: PictureFinder = () => undefined,
): DrawingContext {
  return { theme, scheme: theme.colors, colorMap, findPicture, findThemePicture };
}

export function pictureFinder(file: OfficeParts, part: string): PictureFinder {
  const relationships = file.relationshipsOf(part);
  return (id) => {
    const imagePath = relationships.partOf(id);
    if (imagePath === undefined) return undefined;
    return { imagePath, mimeType: file.pictureTypeOf(imagePath) };
  };
}

/** Markup, with the context that it has to be read in. */
export interface Sourced {
  readonly element: XmlElement;
  readonly context: DrawingContext;
}

/**
 * The context in which a style of the theme is read. The reference to the style gives it a
 * colour.
 */
export function styleContext(reference: XmlElement, context: DrawingContext): DrawingContext {
  const placeholder = readColor(reference, context);
  return { ...context, placeholder, findPicture: context.findThemePicture };
}
