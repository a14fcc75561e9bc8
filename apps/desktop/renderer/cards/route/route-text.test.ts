/*
 * Checks the route texts and links against real English messages, and which place
 * findMapsDestination finds in a message. The cases for places share one link prefix, to which
 * each adds its own ending.
 */
import type { MessageValues } from "@orvane/protocol/i18n/messages";
import { expect, test } from "vitest";
import { type NamespacedText, translateFor } from "../../i18n/provider.tsx";
import { findMapsDestination } from "../../prose/map-links.ts";
import { formatRouteDistance, formatRouteDuration, mapsDirectionsLink } from "./route-text.ts";

const text = ((key: string, values?: MessageValues) =>
  translateFor("en", `settings.threads.${key}`, values)) as NamespacedText<"settings.threads">;

test("Times and distances read as people say them", () => {
  // 119.7 is rounded to 120 before it is split, so it reads "2 h" and not "1 h 60 min".
  const minutes = [45, 60, 125, 119.7].map((time) => formatRouteDuration(text, "en", time));
  expect(minutes).toEqual(["45 min", "1 h", "2 h 5 min", "2 h"]);
  // 1250 m is 12.5 tenths of a kilometer, rounded to 13, hence 1.3 km.
  const meters = [640.4, 1000, 1250, 12345].map((way) => formatRouteDistance(text, "en", way));
  expect(meters).toEqual(["640 m", "1 km", "1.3 km", "12.3 km"]);
  // The "&" in the name must arrive as %26, or it would end the origin.
  expect(mapsDirectionsLink({ origin: "A & B", destination: "C", mode: "motorcycle" })).toMatch(
    /\?api=1&origin=A\+%26\+B&destination=C&travelmode=two-wheeler$/,
  );
});

const link = "https://www.google.com/maps/dir/?api=1&destination=";

test.each([
  ["a markdown link", `[Go](${link}Central+Station) now`, "Central Station"],
  ["code", `\`${link}Central\` and\n~~~\n${link}East\n~~~`, null],
  ["full-width marks behind it", `（${link}Kyoto）。`, "Kyoto"],
  ["brackets in a name", `${link}Gate_(1).`, "Gate_(1)"],
  [
    "one without a place before it",
    `${link} https://maps.google.co.uk/maps/search/?query=Ely`,
    "Ely",
  ],
  ["another site", "https://google.example/maps/dir/?destination=A", null],
])("The place of %s", (_name, message, place) => {
  expect(findMapsDestination(message)).toBe(place);
});

test("A link costs no more than its length, whatever follows it", () => {
  // A search that started over at each bracket would take far too long on half a million of them.
  expect(findMapsDestination(`${link}Lisbon${")".repeat(500_000)}`)).toBe("Lisbon");
});
