/*
 * Sends one sign-in event through DomainEvents with two listeners and a page receiver, where the
 * second listener throws, and checks that all three were reached in the order in which the shell
 * and then the pages are served.
 */
import type { DomainEvent } from "@orvane/protocol/core-events";
import { expect, test, vi } from "vitest";
import { DomainEvents } from "./domain-events.ts";

test("all who listen hear of a change, and the pages even if one of them fails", () => {
  // Swallows the one error that handle logs here; later calls would print again.
  vi.spyOn(console, "error").mockReturnValueOnce();
  const events = new DomainEvents();
  const heard: string[] = [];
  events.on("auth_state_changed", ({ state }) => heard.push(`menus: ${state}`));
  events.on("auth_state_changed", ({ state }) => {
    heard.push(`keys: ${state}`);
    throw new Error("no keys");
  });
  events.forwardTo(({ kind }) => heard.push(`pages: ${kind}`));
  events.handle({
    topic: "auth",
    kind: "auth_state_changed",
    payload: { state: "signed_in" },
  } as DomainEvent);
  expect(heard).toEqual(["menus: signed_in", "keys: signed_in", "pages: auth_state_changed"]);
});
