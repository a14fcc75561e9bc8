/*
 * Lays a picture over a coloured initial and keeps it invisible until the browser has loaded it,
 * so a slow or broken picture leaves the initial in sight. The colour follows from the name alone.
 * Assistive technology skips the tile, so the name has to be given in text beside it.
 */
import { useState } from "react";
import { nameHue } from "../../data/avatar-image.ts";
import { toMediaUrl } from "../../data/media-url.ts";
import { mergeClassNames } from "../../design/class-names.ts";

interface NameTileProps {
  readonly name: string;
  readonly image?: string | null | undefined;
  readonly className?: string;
  readonly textClassName?: string;
}

/** A person's picture on a square tile; until it shows, their initial in their own colour. */
export function NameTile({ name, image, className, textClassName }: NameTileProps) {
  // Holds the address that has loaded and not a mere flag: when the image changes, the two differ
  // and the initial is back until the new one arrives.
  const [loaded, setLoaded] = useState<string>();
  const hue = nameHue(name.toLowerCase());
  // Destructuring takes a whole code point, so an emoji isn't cut in half. An empty name gives
  // "?".
  const [initial = "?"] = name;
  const isShown = Boolean(image) && loaded === image;
  return (
    <span
      aria-hidden="true"
      className={mergeClassNames(
        "relative grid size-8 shrink-0 select-none place-items-center overflow-hidden rounded-lg",
        className,
      )}
      style={{
        background: `light-dark(oklch(0.92 0.07 ${hue}), oklch(0.33 0.065 ${hue}))`,
        color: `light-dark(oklch(0.43 0.14 ${hue}), oklch(0.84 0.1 ${hue}))`,
      }}
    >
      <span className={mergeClassNames("font-semibold text-ui", textClassName)}>
        {initial.toUpperCase()}
      </span>
      {image && (
        <img
          src={toMediaUrl(image)}
          alt=""
          draggable={false}
          onLoad={() => setLoaded(image)}
          onError={() => setLoaded(undefined)}
          className={mergeClassNames(
            "absolute inset-0 size-full object-cover",
            !isShown && "invisible",
          )}
        />
      )}
    </span>
  );
}
