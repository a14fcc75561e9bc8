/*
 * Draws a picture in a message, or a substitute while there is no address to load it from. The
 * source becomes a media address first, and a second lookup decides whether it may be shown. A
 * click opens the picture if the context offers a way to do so.
 */
import { type ComponentProps, type MouseEvent, useContext, useState } from "react";
import { defaultComponents } from "streamdown";
import { toMediaUrl } from "../data/media-url.ts";
import { usePictureAddress } from "../data/outside-pictures.ts";
import { mergeClassNames } from "../design/class-names.ts";
import { behindClearParts } from "../design/files/clear-parts.ts";
import { OutsidePicture } from "../design/files/outside-picture.tsx";
import { MessageProseContext } from "./prose-context.ts";

const RendererImage = defaultComponents.img;

export function MarkdownImage({ src, alt, onClick, className, ...rest }: ComponentProps<"img">) {
  const { onOpenImage } = useContext(MessageProseContext);
  // Holds the address that has loaded instead of a flag, so a picture whose address changes counts
  // as not loaded until the new one arrives.
  const [loaded, setLoaded] = useState<string>();
  const url = typeof src === "string" ? toMediaUrl(src) : "";
  const address = usePictureAddress(url);
  if (address === undefined) return <OutsidePicture url={url} alt={alt} />;
  const opens = onOpenImage !== undefined && url !== "";

  const open = (event: MouseEvent<HTMLImageElement>) => {
    onClick?.(event);
    // The caller's own handler has run by now and can keep the picture closed with preventDefault.
    if (event.defaultPrevented || !opens) return;
    onOpenImage({ url, name: imageName(url, alt), kind: "image" });
  };

  return (
    <RendererImage
      {...rest}
      src={address}
      alt={alt}
      onClick={open}
      onLoad={() => setLoaded(address)}
      className={mergeClassNames(
        "max-w-full rounded-lg",
        loaded === address && behindClearParts,
        opens && "cursor-zoom-in",
        className,
      )}
    />
  );
}

function imageName(url: string, alt: string | undefined): string {
  const path = url.split("?", 1)[0] ?? "";
  // An empty alt counts as none. Then "x/b.png?w=2" gives "b.png", and a path that ends in a slash
  // gives "image".
  return alt || path.slice(path.lastIndexOf("/") + 1) || "image";
}
