import type { GuestKind } from "@orvane/protocol/guest-rights";
import { expect, test, vi } from "vitest";
import { MemoryHost } from "../../platform/memory-host.ts";
import { TrustedUrls } from "../schemes/trusted-urls.ts";
import { installNavigationGuards, openExternalSafe, openGuestLink } from "./navigation-guards.ts";

test.each([
  ["https://example.com/a?b=c", ["https://example.com/a?b=c"]],
  [
    "mailto:a@b.example?subject=Hi%20you&attach=/etc/passwd&Attachment=x&cc=c%40d.example",
    ["mailto:a@b.example?subject=Hi%20you&cc=c%40d.example"],
  ],
  ["mailto:a',attachment='/x?subject='y", ["mailto:a%27,attachment=%27/x?subject=%27y"]],
  ["mailto:a@b.example", ["mailto:a@b.example"]],
  ["http://example.com/", []],
  ["file:///etc/passwd", []],
  ["vscode://open", []],
  ["no address", []],
])("the system gets of the link %s: %s", (link, opened) => {
  const given: string[] = [];
  openExternalSafe({ openExternal: async (url) => void given.push(url) }, link);
  expect(given).toEqual(opened);
});

const told = "https://evil.example/?w=52,000";
const letter = "mailto:a@b.example";
const options = { width: 1, height: 1, show: true, page: { bridgeScript: null } };

test.each<[GuestKind, url: string, asks: boolean]>([
  ["page", told, true],
  ["card", told, true],
  ["card", letter, false],
  ["pdf", told, false],
  ["viewer", told, false],
])("a %s that leads to %s asks first: %s", async (guest, url, asks) => {
  const host = new MemoryHost();
  const window = host.windows.create(options);
  host.messageAnswer = { button: 1, checked: false };
  const follow = () => openGuestLink(host, window, guest, url);
  await Promise.all([follow(), follow()]);
  expect(host.asked).toMatchObject(asks ? [{ detail: url }] : []);
  expect(host.handedOver).toEqual(asks ? [] : [url, url]);
  host.messageAnswer = { button: 0, checked: false };
  await follow();
  expect(host.handedOver.at(-1)).toBe(url);
});

test("an address that nobody could read opens nothing, and holds up no window", async () => {
  const host = new MemoryHost();
  const window = host.windows.create(options);
  vi.spyOn(console, "warn").mockReturnValueOnce();
  await openGuestLink(host, window, "card", told + "0".repeat(1e6));
  expect([host.asked, host.handedOver]).toEqual([[], []]);
});

test("a link in a card waits for a yes, and one of our own page doesn't", async () => {
  const host = new MemoryHost();
  installNavigationGuards(host, new TrustedUrls(), async () => false);
  host.messageAnswer = { button: 1, checked: false };
  host.windows.create(options);
  const page = host.opened[0]?.page;
  page?.cardLink.fire(told);
  page?.newWindow.fire("https://seen.example/");
  await vi.waitFor(() =>
    expect([host.asked.length, host.handedOver]).toEqual([1, ["https://seen.example/"]]),
  );
});
