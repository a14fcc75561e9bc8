// The routes of a route search. A field that isn't what it should be is left out;
// only a route without its length or steps is no route.

import { cutText } from "../../cut-text.ts";
import { isRecord } from "../../raw-record.ts";
import { UI_LIMITS, type UiRoute, type UiRouteStep } from "./nodes.ts";
import { oneOf } from "./reader.ts";

/**
 * Blank text counts as missing. Numbers do too, whereas ValueReader.text would turn them into
 * text.
 */
export function routeText(value: unknown): string | undefined {
  const text = typeof value === "string" ? value.trim() : "";
  return text === "" ? undefined : cutText(text, UI_LIMITS.routeText);
}

/**
 * Zero is kept; negative numbers and numbers written as text are not.
 */
function amount(value: unknown): number | undefined {
  return Number.isFinite(value) && (value as number) >= 0 ? (value as number) : undefined;
}

/**
 * Takes only the long form with its sign, such as "#1a2B3c"; "#fff" and names of colours are left
 * out.
 */
function color(value: unknown): string | undefined {
  return typeof value === "string" && /^#[\da-f]{6}$/i.test(value) ? value : undefined;
}

export function normalizeRoute(value: unknown): UiRoute | undefined {
  if (!isRecord(value) || !Array.isArray(value.steps)) return undefined;
  // Compared with undefined below, so that a length of 0 still makes a route.
  const [minutes, km] = [amount(value.minutes), amount(value.km)];
  if (minutes === undefined || km === undefined) return undefined;
  // Steps beyond the limit are added to those that the sender already left out: 45 steps with
  // `omitted` 2 keep 40 and give 5 + 2 = 7. A faulty step among the first 40 is dropped without
  // being counted.
  const unread = Math.max(0, value.steps.length - UI_LIMITS.routeSteps);
  const omitted = amount(value.omitted);
  // Blank notes go before the list is cut, so they take no place from real ones. Steps are cut
  // first and checked after.
  const notes = Array.isArray(value.notes)
    ? value.notes.flatMap((note) => routeText(note) ?? [])
    : [];
  return {
    minutes,
    freeFlowMinutes: amount(value.freeFlowMinutes),
    km,
    fare: routeText(value.fare),
    via: routeText(value.via),
    notes: notes.length > 0 ? notes.slice(0, UI_LIMITS.routeNotes) : undefined,
    steps: value.steps
      .slice(0, UI_LIMITS.routeSteps)
      .flatMap((step: unknown) => normalizeRouteStep(step) ?? []),
    omitted: unread > 0 ? (omitted ?? 0) + unread : omitted,
  };
}

function normalizeRouteStep(value: unknown): UiRouteStep | undefined {
  const kind = isRecord(value) ? oneOf(["ride", "walk", "turn"], value.kind) : undefined;
  // The record is checked again because `kind` alone doesn't tell the type checker that `value` is
  // one.
  if (!isRecord(value) || !kind) return undefined;
  const step = {
    kind,
    text: routeText(value.text),
    minutes: amount(value.minutes),
    meters: amount(value.meters),
  };
  if (kind !== "ride") return step;
  return {
    ...step,
    vehicle: routeText(value.vehicle),
    line: routeText(value.line),
    color: color(value.color),
    textColor: color(value.textColor),
    from: routeText(value.from),
    to: routeText(value.to),
    stops: amount(value.stops),
    toward: routeText(value.toward),
    departs: routeText(value.departs),
    arrives: routeText(value.arrives),
  };
}
