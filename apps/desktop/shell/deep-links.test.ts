/*
 * Checks how raw links are read and how the router delivers them. A table pairs each link with the
 * parts expected of its parsed form, or with undefined where it must be refused. The second test
 * sends links before and after listeners are set, and records who heard what.
 */
import { expect, test } from "vitest";
import { type DeepLink, DeepLinkRouter, navigationOf, parseDeepLink } from "./deep-links.ts";

/**
 * Shared by three spellings of one place: with app as the host, with app as the first path part
 * under another host, and with no host.
 */
const group = { kind: "app_link", target: { convStreamId: "group:G", messageId: "M" } };

test.each([
  ["orvane-desktop://auth/callback?code=c&state=s", { kind: "oauth_callback", code: "c" }],
  ["orvane-desktop://auth/callback?code=&state=s", undefined],
  ["orvane-desktop://auth/callback?code=c", undefined],
  ["orvane-desktop-dev://app/chat/group/G?msg=M", group],
  ["orvane-desktop://x/app/chat/group/G?msg=M#part", group],
  ["orvane-desktop:///app/chat/group/G?msg=M", group],
  [
    "orvane-desktop://app/join/C0de?service=https%3A%2F%2Fteam.example.com",
    { kind: "invitation", link: "https://team.example.com/app/join/C0de" },
  ],
  ["orvane-desktop://app/join/C0de?service=http%3A%2F%2Fteam.example.com", undefined],
  ["orvane-desktop://app/nowhere", { target: { kind: "external_browser" } }],
  ["orvane-desktop://app/w/%E0%A4%A", undefined],
  ["https://orvane.app/app/chat/group/G", undefined],
  ["no link", undefined],
])("%s", (url, link) => {
  const parsed = parseDeepLink(url);
  // Matches a part of the result, so rows may leave out fields such as rawUrl and state.
  if (link) expect(parsed).toMatchObject(link);
  else expect(parsed).toBeUndefined();
});

test("links wait for a listener in their order, and go to the latest one", () => {
  const router = new DeepLinkRouter("orvane-desktop");
  const heard: string[] = [];
  const as = (name: string) => (link: DeepLink) => {
    // A conversation gives its stream id; a settings link has none, so its tab is recorded
    // instead.
    const place = link.kind === "app_link" ? navigationOf(link.target) : undefined;
    heard.push(`${name} ${place?.convStreamId ?? place?.settingsTab}`);
  };
  router.ingestRawUrl("orvane-desktop://app/chat/a/1");
  router.ingestRawUrl("orvane-desktop://app/w/W?settings=profile");
  router.onDeepLink(as("first"));
  // Hears nothing yet: the first listener has already emptied the queue, and waiting links are not
  // delivered twice.
  router.onDeepLink(as("second"));
  router.ingestRawUrl("orvane-desktop://app/chat/a/2");
  expect(heard).toEqual(["first session:1", "first profile", "second session:2"]);
});
