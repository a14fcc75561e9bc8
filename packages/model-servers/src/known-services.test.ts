/*
 * Checks that `usualFirst` moves one name of a service's list to the front and leaves the rest in
 * their order, with addresses taken from `knownServices` itself.
 */
import { expect, test } from "vitest";
import { knownServices, usualFirst } from "./known-services.ts";

/** As they come: with some for other work, dated ones, and in no order. */
test.each([
  ["OpenAI", ["gpt-3.5-turbo-instruct", "gpt-4", "gpt-5-pro", "gpt-5.1", "gpt-5"], "gpt-5.1"],
  [
    "Google Gemini",
    ["models/gemini-2.0-flash", "models/gemini-2.5-pro", "models/gemini-2.5-flash"],
    "models/gemini-2.5-flash",
  ],
  ["Mistral", ["mistral-ocr-latest", "mistral-large-latest"], "mistral-large-latest"],
  ["OpenAI", ["another", "model"], "another"],
])("of %s's models %j, a usual one comes first", (service, names, first) => {
  const { url = "" } = knownServices.find(({ name }) => name === service) ?? {};
  const listed = usualFirst(
    url,
    names.map((name) => ({ name })),
  ).map(({ name }) => name);
  // `gpt-5.1` goes before `gpt-5` and `gpt-4`; where no name is usual, the first stays first.
  expect(listed).toEqual([first, ...names.filter((name) => name !== first)]);
});
