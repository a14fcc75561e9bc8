/*
 * Checks that apiRequest escapes a slash within an identifier, but keeps those of a {path...}
 * value as borders between folders.
 */
import { expect, test } from "vitest";
import { apiRequest } from "./web-routes.ts";

test("Identifiers keep to their place in the path, and a file's folders stay folders", () => {
  const file = { id: "a/b?", path: "memory/team notes.md", workspaceId: "w1" };
  expect(apiRequest("GET /api/app/agents/{id}/resources/{path...}", file)).toEqual({
    method: "GET",
    path: "/api/app/agents/a%2Fb%3F/resources/memory/team%20notes.md",
    workspaceId: "w1",
  });
});
