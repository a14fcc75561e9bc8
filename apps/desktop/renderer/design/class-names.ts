import type { ComponentProps, ElementType } from "react";
import { extendTailwindMerge } from "tailwind-merge";

const merge = extendTailwindMerge({
  extend: { theme: { text: ["ui", "prose"], shadow: ["float"] } },
});

type ClassValue = string | false | null | undefined;

/** A class named later wins over an earlier one that sets the same thing. */
export function mergeClassNames(...names: readonly ClassValue[]): string {
  return merge(...names);
}

/** The properties of a part of the kit, with a plain text for its classes. */
export type KitProps<T extends ElementType> = Omit<ComponentProps<T>, "className"> & {
  readonly className?: string;
};
