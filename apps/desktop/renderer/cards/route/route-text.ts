// Routes in words and addresses.

import { formatLocaleNumber } from "../../i18n/format.ts";
import type { TextFunction } from "../../i18n/provider.tsx";
import { MAPS_ORIGIN } from "../../prose/map-links.ts";
import type { RouteMode, UiNodeOf, UiRoute } from "../spec/nodes.ts";

const MAPS_EMBED_MODES: Readonly<Record<RouteMode, string>> = {
  transit: "transit",
  drive: "driving",
  motorcycle: "driving",
  walk: "walking",
  bicycle: "bicycling",
};

const MAPS_TRAVEL_MODES: Readonly<Record<RouteMode, string>> = {
  ...MAPS_EMBED_MODES,
  motorcycle: "two-wheeler",
};

type RouteNode = Pick<UiNodeOf<"route">, "origin" | "destination" | "mode">;

export function mapsDirectionsEmbedUrl(key: string, node: RouteNode, language: string): string {
  const { origin, destination } = node;
  const mode = MAPS_EMBED_MODES[node.mode];
  const parameters = new URLSearchParams({ key, origin, destination, mode, language });
  return `${MAPS_ORIGIN}/maps/embed/v1/directions?${parameters}`;
}

export function mapsDirectionsLink({ origin, destination, mode }: RouteNode): string {
  const travelmode = MAPS_TRAVEL_MODES[mode];
  const parameters = new URLSearchParams({ api: "1", origin, destination, travelmode });
  return `${MAPS_ORIGIN}/maps/dir/?${parameters}`;
}

export function formatRouteDuration(text: TextFunction, locale: string, minutes: number): string {
  const whole = Math.round(minutes);
  const [hours, rest] = [Math.floor(whole / 60), whole % 60];
  const [h, m] = [formatLocaleNumber(locale, hours), formatLocaleNumber(locale, rest)];
  if (hours === 0) return text("route_card.minutes", { n: m });
  return rest === 0 ? text("route_card.hours", { h }) : text("route_card.hours_minutes", { h, m });
}

export function formatRouteDistance(text: TextFunction, locale: string, meters: number): string {
  const [key, amount] =
    meters >= 1000 ? ["km", Math.round(meters / 100) / 10] : ["meters", Math.round(meters)];
  return text(`route_card.${key}`, { n: formatLocaleNumber(locale, amount as number) });
}

export function joinRouteFacts(facts: readonly (string | false | null | undefined)[]): string {
  return facts.filter(Boolean).join(" · ");
}

export function firstDeparture({ steps }: UiRoute): string | undefined {
  return steps.find(({ kind, departs }) => kind === "ride" && departs)?.departs;
}
