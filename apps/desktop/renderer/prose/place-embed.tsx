// A map below an agent's text that links to a place. Without a key for the map
// service there is none.

import { useContext, useMemo } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { findMapsDestination, mapsPlaceEmbedUrl } from "./map-links.ts";
import { UiSubmitContext } from "./submit-context.ts";

const BUILD_KEY: string = import.meta.env.VITE_MAPS_EMBED_KEY ?? "";

/** An empty key, wherever it was given, turns maps off. */
export function useMapsEmbedKey(explicit?: string | null): string {
  const context = useContext(UiSubmitContext);
  const given = [explicit, context.mapsEmbedKey, BUILD_KEY].find((key) => key !== undefined);
  return given?.trim() ?? "";
}

interface MapsPlaceEmbedProps {
  readonly text: string;
  readonly mapsEmbedKey?: string | null;
}

export function MapsPlaceEmbed({ text, mapsEmbedKey }: MapsPlaceEmbedProps) {
  const { t, locale } = useI18n();
  const key = useMapsEmbedKey(mapsEmbedKey);
  const place = useMemo(() => (key ? findMapsDestination(text) : null), [key, text]);
  if (!place) return null;
  return (
    <iframe
      title={t("settings.threads.map_embed_title", { place })}
      src={mapsPlaceEmbedUrl(key, place, locale)}
      loading="lazy"
      allowFullScreen
      className="aspect-[16/10] w-full max-w-md rounded-xl border"
    />
  );
}
