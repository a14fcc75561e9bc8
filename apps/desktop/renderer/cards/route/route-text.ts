// Routes in words and addresses.

import type { RouteMode, UiNodeOf, UiRoute } from "@orvane/protocol/cards/spec/nodes";
import { formatLocaleNumber } from "../../i18n/format.ts";
import type { NamespacedText } from "../../i18n/provider.tsx";
import { MAPS_ORIGIN } from "../../prose/map-links.ts";

/**
 * A motorcycle takes the driving route on the embedded map; the link below can name it more
 * exactly.
 */
const MAPS_EMBED_MODES: Readonly<Record<RouteMode, string>> = {
  transit: "transit",
  drive: "driving",
  motorcycle: "driving",
  walk: "walking",
  bicycle: "bicycling",
};

/**
 * The spread must come first, so that the motorcycle's own value replaces "driving".
 */
const MAPS_TRAVEL_MODES: Readonly<Record<RouteMode, string>> = {
  ...MAPS_EMBED_MODES,
  motorcycle: "two-wheeler",
};

type RouteNode = Pick<UiNodeOf<"route">, "origin" | "destination" | "mode">;

/**
 * URLSearchParams escapes the places, so "A & B" stays one value.
 */
export function mapsDirectionsEmbedUrl(key: string, node: RouteNode, language: string): string {
  const { origin, destination } = node;
  const mode = MAPS_EMBED_MODES[node.mode];
  const parameters = new URLSearchParams({ key, origin, destination, mode, language });
  return `${MAPS_ORIGIN}/maps/embed/v1/directions?${parameters}`;
}

/**
 * Unlike the embedded map, this address carries no key and no language.
 */
export function mapsDirectionsLink({ origin, destination, mode }: RouteNode): string {
  const travelmode = MAPS_TRAVEL_MODES[mode];
  const parameters = new URLSearchParams({ api: "1", origin, destination, travelmode });
  return `${MAPS_ORIGIN}/maps/dir/?${parameters}`;
}

export function formatRouteDuration(
  text: NamespacedText<"settings.threads">,
  locale: string,
  minutes: number,
): string {
  // Rounding comes before the split into hours: 59.6 becomes 60 and reads as one hour, not as 60
  // minutes.
  const whole = Math.round(minutes);
  const [hours, rest] = [Math.floor(whole / 60), whole % 60];
  const [h, m] = [formatLocaleNumber(locale, hours), formatLocaleNumber(locale, rest)];
  // Less than an hour shows minutes alone, also for 0; full hours leave the minutes out.
  if (hours === 0) return text("route_card.minutes", { n: m });
  return rest === 0 ? text("route_card.hours", { h }) : text("route_card.hours_minutes", { h, m });
}

export function formatRouteDistance(
  text: NamespacedText<"settings.threads">,
  locale: string,
  meters: number,
): string {
  // From 1000 m on it is kilometers with one decimal: 2340 gives 23 tenths, so 2.3.
  return meters >= 1000
    ? text("route_card.km", { n: formatLocaleNumber(locale, Math.round(meters / 100) / 10) })
    : text("route_card.meters", { n: formatLocaleNumber(locale, Math.round(meters)) });
}

/**
 * Empty strings are dropped as well, so no separator stands without a fact on both sides.
 */
export function joinRouteFacts(facts: readonly (string | false | null | undefined)[]): string {
  return facts.filter(Boolean).join(" · ");
}

/**
 * Passes over walks and rides without a time; undefined if no ride tells one.
 */
export function firstDeparture({ steps }: UiRoute): string | undefined {
  return steps.find(({ kind, departs }) => kind === "ride" && departs)?.departs;
}
