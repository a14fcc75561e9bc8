/*
 * Resolves sample links for the current workspace "W" and compares what they lead to. The rows
 * cover conversations, settings, members, files and the marketplace, and the two ways out: an
 * address for the browser, and text that can't be opened at all.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../scripts/processor-time.ts";
import { resolveAppLink } from "./app-links.ts";

const settings = { baseOrigin: "https://orvane.app", hosts: ["orvane.app", "www.orvane.app"] };

test.each([
  [
    "/app/chat/group/G?msg=M",
    { kind: "conversation", convStreamId: "group:G", messageId: "M", workspaceId: "W" },
  ],
  ["/app/chat/group/G?thread=T", { convStreamId: "thread:G:T", threadRootId: "T" }],
  ["/app/w/W1/chat/dm/U1", { convStreamId: "direct:U1", workspaceId: "W1" }],
  ["/app/chat/A/S", { convStreamId: "session:S" }],
  ["/app/chat/group/G/extra", { kind: "external_browser" }],
  ["/app/w/W1?settings=profile", { kind: "settings", tab: "profile", workspaceId: "W1" }],
  ["/app/chat?settings=", { kind: "external_browser" }],
  ["/app/members/people", { kind: "member_agent", agentId: "people" }],
  ["/app/members/api", { kind: "external_browser" }],
  ["/app/members/people/U", { kind: "member_person", userId: "U" }],
  ["/app/w/W1/admin", { kind: "external_browser" }],
  ["/app/w/%E0%A4%A/chat/a/b", { kind: "unsupported" }],
  [
    "/api/app/files/a/b.png/?name=x",
    { kind: "file_attachment", filePath: "/api/app/files/a/b.png", fileName: "x" },
  ],
  ["/app/agent-marketplace?entry=e", { kind: "marketplace", entryId: "e" }],
  ["https://orvane.app:444/app/chat/a/b", { kind: "external_browser" }],
  ["https://example.com/app/chat/a/b", { kind: "external_browser" }],
  ["mailto:a@b.c", { kind: "external_browser" }],
  ["javascript:alert(1)", { kind: "unsupported", raw: "javascript:alert(1)" }],
  ["  ", { kind: "unsupported", raw: "  " }],
  ["app/chat", { kind: "unsupported" }],
])("%s", (link, target) => {
  // Only the properties that a row names are compared, so a row may leave out what it isn't about.
  expect(resolveAppLink(link, "W", settings)).toMatchObject(target);
});

test("an address that is made to be slow is read at once", () => {
  const workedMs = watchProcessor();
  // The slashes don't end the path, because an "x" follows. A pattern that started over at each of
  // them would take time that grows with the square of their number. Processor time is measured,
  // so that a busy machine doesn't count.
  resolveAppLink(`https://orvane.app/${"/".repeat(150_000)}x`, "W", settings);
  expect(workedMs()).toBeLessThan(3000);
});
