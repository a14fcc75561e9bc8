import { ImageDown } from "lucide-react";
import type { SyntheticEvent } from "react";
import { outsideHost, useShowPicture } from "../../data/outside-pictures.ts";
import { useI18n } from "../../i18n/provider.tsx";

interface OutsidePictureProps {
  readonly url: string;
  readonly alt?: string | undefined;
}

/** Stands for a picture that lies elsewhere, until somebody wants to see it. */
export function OutsidePicture({ url, alt }: OutsidePictureProps) {
  const { t } = useI18n();
  const show = useShowPicture();
  const press = (event: SyntheticEvent) => {
    event.preventDefault();
    event.stopPropagation();
    void show(url);
  };
  return (
    // A button may not hold another, and pictures stand in buttons and links.
    // biome-ignore lint/a11y/useSemanticElements: see above
    <span
      role="button"
      tabIndex={0}
      title={url}
      onClick={press}
      onKeyDown={(event) => (event.key === "Enter" || event.key === " ") && press(event)}
      className="my-1 inline-flex min-h-16 max-w-full cursor-pointer flex-col items-center justify-center gap-1 rounded-xl bg-muted px-4 py-3 text-center text-muted-foreground text-ui hover:text-foreground"
    >
      {alt && <span className="line-clamp-2 break-words text-foreground">{alt}</span>}
      <span className="flex items-center gap-1.5 text-xs [overflow-wrap:anywhere]">
        <ImageDown className="size-4 shrink-0" />
        {t("desktop.media.show_outside", { host: outsideHost(url) ?? "" })}
      </span>
    </span>
  );
}
