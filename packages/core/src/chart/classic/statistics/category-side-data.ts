// Facts about single categories that a plain list of texts cannot hold. They hang on
// the list itself, so whoever copies a list hands them on to the copy.

import { type FormattedText, noHeldBreaks } from "../../../excel-number-format/formatted-text.ts";

export interface CategorySideData {
  /** Tells for each category whether it is a number. */
  readonly numeric?: readonly boolean[] | undefined;
  /** The places in each category where a line must not break. */
  readonly heldBreaks?: readonly (readonly number[] | undefined)[] | undefined;
}

type Categories = readonly string[];

const sideData = new WeakMap<Categories, CategorySideData>();

export function setCategorySideData(categories: Categories, data: CategorySideData): void {
  sideData.set(categories, data);
}

/** The categories at these places, with what is known of them. */
export function pickCategories(categories: Categories, places: readonly number[]): string[] {
  const picked = places.map((place) => categories[place] ?? "");
  const data = sideData.get(categories);
  if (data) {
    setCategorySideData(picked, {
      numeric: data.numeric && places.map((place) => data.numeric?.[place] ?? false),
      heldBreaks: data.heldBreaks && places.map((place) => data.heldBreaks?.[place]),
    });
  }
  return picked;
}

export function isNumericCategory(
  categories: Categories,
  index: number,
  otherwise: boolean | undefined,
): boolean {
  return sideData.get(categories)?.numeric?.[index] ?? otherwise ?? false;
}

/** The formatted category, which is held together as the list says while it still reads the same. */
export function holdCategoryBreaks(
  categories: Categories,
  index: number,
  formatted: FormattedText,
): FormattedText {
  const heldBreaks = sideData.get(categories)?.heldBreaks?.[index] ?? noHeldBreaks;
  const isUnchanged = heldBreaks.length > 0 && formatted.text === categories[index];
  return isUnchanged ? { text: formatted.text, heldBreaks } : formatted;
}
