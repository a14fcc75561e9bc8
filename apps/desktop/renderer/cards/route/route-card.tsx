// The way from one place to another: a map, and what each option costs in time.

import { Tabs } from "@base-ui/react/tabs";
import type { RouteMode, UiNodeOf, UiRoute, UiRouteStep } from "@orvane/protocol/cards/spec/nodes";
import {
  ArrowRight,
  Bike,
  Car,
  ExternalLink,
  Footprints,
  type LucideIcon,
  TramFront,
} from "lucide-react";
import { mergeClassNames } from "../../design/class-names.ts";
import { FoldArrow, useFold } from "../../design/fold.tsx";
import { formatLocaleNumber } from "../../i18n/format.ts";
import { type NamespacedText, useI18n } from "../../i18n/provider.tsx";
import { useMapsEmbedKey } from "../../prose/place-embed.tsx";
import { useThreadsText } from "../node-env.ts";
import { tabLook } from "../tab-look.ts";
import {
  firstDeparture,
  formatRouteDistance,
  formatRouteDuration,
  joinRouteFacts,
  mapsDirectionsEmbedUrl,
  mapsDirectionsLink,
} from "./route-text.ts";

/**
 * The Record type demands an icon for each RouteMode, so a mode added to the protocol fails to
 * compile until it has one here.
 */
const modeIcons: Readonly<Record<RouteMode, LucideIcon>> = {
  transit: TramFront,
  drive: Car,
  motorcycle: Bike,
  walk: Footprints,
  bicycle: Bike,
};

interface RouteCardProps {
  readonly node: UiNodeOf<"route">;
  readonly streaming?: boolean;
  readonly mapsEmbedKey?: string;
}

/**
 * Draws map, heading and routes from one node. The figures come from the node itself; only the
 * embedded map needs a key, so without one the rest of the card still works, with its link to the
 * maps site.
 */
export function RouteCard({ node, streaming = false, mapsEmbedKey }: RouteCardProps) {
  const text = useThreadsText();
  const { locale } = useI18n();
  // Without a key there is no map. It also waits for the end of streaming, because its address is
  // made of origin, destination and mode, and each change to them would load the frame again.
  const key = useMapsEmbedKey(mapsEmbedKey);
  const { origin, destination, mode, routes } = node;
  const ModeIcon = modeIcons[mode];
  // Spread into each RouteSummary, so that the helpers below get the translator and locale as
  // props and needn't call the hooks again.
  const words = { text, locale };
  // Two or more routes become tabs, a single one is shown without them, and an empty list leaves
  // just the map and the heading. Tab and panel are paired by index, and the default value 0 opens
  // the first route. Below its duration a transit tab tells the first departure, the others the
  // road they take.
  return (
    <div className="flex min-w-0 flex-col gap-3">
      {key && !streaming && (
        <iframe
          title={text("route_card.map_title", { origin, destination })}
          src={mapsDirectionsEmbedUrl(key, node, locale)}
          loading="lazy"
          allowFullScreen
          className="aspect-video w-full rounded-lg border-0"
        />
      )}
      <header className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <h2 className="flex flex-wrap items-center gap-x-1.5 font-semibold text-sm">
            {origin} <ArrowRight aria-hidden className="size-4 text-muted-foreground" />{" "}
            {destination}
          </h2>
          <p className="flex items-center gap-1.5 text-muted-foreground">
            <ModeIcon aria-hidden className="size-4" />
            {text(`route_card.mode.${mode}`)}
          </p>
        </div>
        <a
          href={mapsDirectionsLink(node)}
          target="_blank"
          rel="noopener noreferrer"
          className="flex shrink-0 items-center gap-1 text-link hover:underline"
        >
          {text("route_card.open_in_maps")} <ExternalLink aria-hidden className="size-3.5" />
        </a>
      </header>
      {routes.length > 1 ? (
        <Tabs.Root defaultValue={0} className="min-w-0">
          <Tabs.List className="flex overflow-x-auto border-b">
            {routes.map((route, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a route is its place
              <Tabs.Tab key={index} value={index} className={tabLook}>
                <span className="block">{formatRouteDuration(text, locale, route.minutes)}</span>
                <span className="block max-w-40 truncate font-normal text-muted-foreground text-xs">
                  {mode === "transit" ? firstDeparture(route) : route.via}
                </span>
              </Tabs.Tab>
            ))}
          </Tabs.List>
          {routes.map((route, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a route is its place
            <Tabs.Panel key={index} value={index} className="pt-3">
              <RouteSummary route={route} {...words} />
            </Tabs.Panel>
          ))}
        </Tabs.Root>
      ) : (
        routes[0] && <RouteSummary route={routes[0]} {...words} />
      )}
    </div>
  );
}

interface Words {
  readonly text: NamespacedText<"settings.threads">;
  readonly locale: string;
}

/**
 * Shows one route: duration and facts, then its steps, then its notes. A note serves as its own
 * key, so the notes of one route should differ from each other.
 */
function RouteSummary({ route, text, locale }: Words & { readonly route: UiRoute }) {
  const { minutes, freeFlowMinutes, km, fare, via, notes, steps, omitted = 0 } = route;
  // Fare and road may be missing; joinRouteFacts drops the gaps. With 12 km, no fare and the road
  // A1 two facts remain, with one separator between them.
  const facts = [
    text("route_card.km", { n: formatLocaleNumber(locale, km) }),
    fare,
    via && text("route_card.via", { road: via }),
  ];
  // The time without traffic appears only where it is shorter: 40 minutes against 30 shows the 30,
  // while 30 against 30 shows nothing. A single ride among the steps chooses the timeline, where
  // the count of omitted steps must be added here; RouteTurns adds it to its own list.
  return (
    <div className="flex flex-col gap-3">
      <div>
        <p className="flex flex-wrap items-baseline gap-x-2">
          <span className="font-semibold text-lg">
            {formatRouteDuration(text, locale, minutes)}
          </span>
          <span className="text-muted-foreground">{joinRouteFacts(facts)}</span>
        </p>
        {freeFlowMinutes !== undefined && freeFlowMinutes < minutes && (
          <p className="text-muted-foreground">
            {text("route_card.without_traffic", {
              duration: formatRouteDuration(text, locale, freeFlowMinutes),
            })}
          </p>
        )}
      </div>
      {steps.some(({ kind }) => kind === "ride") ? (
        <>
          <RouteStepsTimeline steps={steps} text={text} locale={locale} />
          {omitted > 0 && (
            <p className="text-muted-foreground">{text("route_card.more_turns", { n: omitted })}</p>
          )}
        </>
      ) : (
        <RouteTurns route={route} text={text} locale={locale} />
      )}
      {notes && (
        <ul className="list-disc pl-5 text-muted-foreground">
          {notes.map((note) => (
            <li key={note}>{note}</li>
          ))}
        </ul>
      )}
    </div>
  );
}

/**
 * Draws rides and walks in three columns: departure time, dot and description. Any step that isn't
 * a ride is drawn as a walk, with a smaller dot and no time.
 */
function RouteStepsTimeline({
  steps,
  text,
  locale,
}: Words & { readonly steps: readonly UiRouteStep[] }) {
  // The line between the dots hangs on these column sizes: 4rem of time, a 0.5rem gap and half of
  // the 1rem dot column make 5rem, less half of the line's own pixel. It starts 8px below the top
  // of its step and ends 8px below the bottom, where the next one begins; the last step has none.
  // Change the columns or the gap and the left offset must follow. A ride without a color takes
  // the current text color for its dot.
  return (
    <ol className="flex flex-col">
      {steps.map((step, index) => (
        <li
          // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
          key={index}
          className="relative grid grid-cols-[4rem_1rem_1fr] gap-x-2 pb-3 before:absolute before:top-2 before:bottom-[-8px] before:left-[calc(5rem-0.5px)] before:w-px before:bg-border last:before:hidden"
        >
          <time className="text-right text-muted-foreground tabular-nums">
            {step.kind === "ride" && step.departs}
          </time>
          <span className="relative flex h-4.5 items-center justify-center">
            <span
              className={mergeClassNames(
                "rounded-full ring-3 ring-card",
                step.kind === "ride" ? "size-2.5 bg-current" : "size-1.5 bg-input",
              )}
              style={step.kind === "ride" ? { color: step.color } : undefined}
            />
          </span>
          {step.kind === "ride" ? (
            <RideStep step={step} text={text} locale={locale} />
          ) : (
            <p className="flex items-center gap-1.5 text-muted-foreground">
              <Footprints aria-hidden className="size-3.5 shrink-0" />
              {joinRouteFacts([
                step.text ?? text("route_card.walk"),
                step.minutes !== undefined && formatRouteDuration(text, locale, step.minutes),
                step.meters !== undefined && formatRouteDistance(text, locale, step.meters),
              ])}
            </p>
          )}
        </li>
      ))}
    </ol>
  );
}

/**
 * The badge takes the first name there is: the line, else the vehicle, else the general word for a
 * ride.
 */
function RideStep({ step, text, locale }: Words & { readonly step: UiRouteStep }) {
  const { color, textColor, line, vehicle, toward, from, to, stops, minutes, arrives } = step;
  // Stops and minutes are compared with undefined, so that a 0 is still told; a plain truth test
  // would drop it. If nothing is known the result is an empty string, and the paragraph for it is
  // left out.
  const facts = joinRouteFacts([
    stops !== undefined && text("route_card.stops", { n: stops }),
    minutes !== undefined && formatRouteDuration(text, locale, minutes),
    arrives && text("route_card.arrives", { time: arrives }),
  ]);
  // textColor counts only together with color, and white stands in when it is missing. Without
  // color the badge keeps its muted look, whatever textColor says. The arrow appears as soon as
  // one of the two ends is known.
  return (
    <div className="min-w-0">
      <p className="flex flex-wrap items-center gap-x-1.5">
        <span
          className="rounded bg-muted px-1.5 font-medium"
          style={color ? { backgroundColor: color, color: textColor ?? "#ffffff" } : undefined}
        >
          {line ?? vehicle ?? text("route_card.ride")}
        </span>
        {toward && text("route_card.toward", { place: toward })}
      </p>
      {(from || to) && (
        <p className="flex flex-wrap items-center gap-x-1.5">
          {from} <ArrowRight aria-hidden className="size-3.5 text-muted-foreground" /> {to}
        </p>
      )}
      {facts && <p className="text-muted-foreground">{facts}</p>}
    </div>
  );
}

/**
 * The steps of a route without rides, folded behind a button that tells their number.
 */
function RouteTurns({ route, text, locale }: Words & { readonly route: UiRoute }) {
  // Stands before the early return, since React needs the same hooks in the same order on each
  // render.
  const { open, id, button } = useFold();
  // The button counts the omitted steps too: with 12 steps and 5 omitted it says 17, the open list
  // numbers 12, and a last line without a number tells of the other 5.
  const { steps, omitted = 0 } = route;
  // Without steps there is nothing to unfold, so not even the button is drawn, whatever omitted
  // says.
  if (steps.length === 0) return null;
  return (
    <div>
      <button
        {...button}
        className="flex items-center gap-1 text-muted-foreground hover:text-foreground"
      >
        {text("route_card.turns", { n: steps.length + omitted })}
        <FoldArrow open={open} />
      </button>
      {open && (
        <ol
          id={id}
          className="mt-2 flex list-decimal flex-col gap-1 pl-6 marker:text-muted-foreground"
        >
          {steps.map(({ text: turn, meters }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
            <li key={index}>
              {turn}{" "}
              {meters !== undefined && (
                <span className="text-muted-foreground">
                  {formatRouteDistance(text, locale, meters)}
                </span>
              )}
            </li>
          ))}
          {omitted > 0 && (
            <li className="list-none text-muted-foreground">
              {text("route_card.more_turns", { n: omitted })}
            </li>
          )}
        </ol>
      )}
    </div>
  );
}
