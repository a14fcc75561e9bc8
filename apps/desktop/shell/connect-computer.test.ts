/*
 * Sends host.connectSpace from a page through a test shell whose core answers and dialog answer
 * are set beforehand. The tests then look at what reached the core and at what the person was
 * asked.
 */
import { expect, test } from "vitest";
import type { MessageOptions } from "../platform/host.ts";
import { createTestShell } from "./test-shell.ts";

/**
 * The prompt that the core answers with; each case replaces only the fields it is about.
 */
const prompt = { kind: "new", site: "orvane.app", workspace_name: "Studio", computer_use: true };

test.each([
  ["nothing to ask", { kind: "none" }, 0, { confirmedByMain: false, computerUse: false }],
  ["a first link", {}, 0, { confirmedByMain: true, computerUse: true }],
  ["a refusal", {}, 1, undefined],
  ["a workspace without a name", { workspace_name: null }, 0, undefined],
])("%s", async (_name, change, button, consent) => {
  const answers = { "host.getConnectPrompt": { ...prompt, ...change } };
  const { openMain, host, asked } = createTestShell({ answers });
  // The box is ticked in each case, so the false of "nothing to ask" can't come from the dialog.
  host.messageAnswer = { button, checked: true };
  // The page claims the confirmation itself. Its claim must not count: with nothing to ask, the
  // core gets false.
  const params = { workspaceId: "w", computerUse: true, confirmedByMain: true };
  const { page } = openMain();
  const result = await page.call("core:command", ["host.connectSpace", params]);
  const sent = asked.find(({ name }) => name === "host.connectSpace");
  // Without consent this expects undefined, which means that the command never reached the core.
  expect(sent?.args).toEqual(consent && { workspaceId: "w", ...consent });
  if (!consent) expect(result).toMatchObject({ error: { code: "HOST_CONNECT_CANCELLED" } });
});

test("the check box begins with the page's wish, or with what holds for an existing link", async () => {
  const checkboxOf = async (kind: string) => {
    const answers = { "host.getConnectPrompt": { ...prompt, kind } };
    const { openMain, host } = createTestShell({ answers });
    await openMain().page.call("core:command", ["host.connectSpace", { workspaceId: "w" }]);
    return (host.asked[0] as MessageOptions).checkbox?.checked;
  };
  // The page sent no computerUse, which counts as no wish. For "confirm" the box follows the
  // prompt's computer_use instead.
  expect(await checkboxOf("new")).toBe(false);
  expect(await checkboxOf("confirm")).toBe(true);
});

test("whatever a service calls its workspace, the question says where it is", async () => {
  // A character that reverses the direction of text, a line break and far too many letters.
  const workspace_name = `Studio\u202e\n${"x".repeat(5000)}`;
  const answers = { "host.getConnectPrompt": { ...prompt, workspace_name } };
  const { openMain, host } = createTestShell({ answers });
  await openMain().page.call("core:command", ["host.connectSpace", { workspaceId: "w" }]);
  const { message } = host.asked[0] as MessageOptions;
  // The name must be cut, with the site still whole behind it on the same line.
  expect(message).toMatch(/^Connect this computer to “Studio x{50,80}…?” on orvane\.app\?$/);
});
