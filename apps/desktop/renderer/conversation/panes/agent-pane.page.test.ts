import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { message, snapshot, workspaceAnswers } from "../../dev/workspace-answers.ts";

let remove = () => undefined as unknown;
afterEach(() => void remove());

const hello = { ...message("m1", "agent", "Hello there"), authorId: "g1" };

async function show(conversation: object): Promise<void> {
  const fern = { id: "g1", callsign: "Fern", starter_prompts: ["Grow a tree"], can: {} };
  remove = showApplication(
    new CoreDouble({
      ...workspaceAnswers(),
      "conv.open": conversation,
      "agents.get": { agents: [{ ...fern, avatar: null, archived_at: null }] },
    }),
  );
  await expect.element(page.getByText("Hello there").last()).toBeVisible();
}
const question = page.getByRole("button", { name: "Grow a tree" });

test.each([
  ["an agent's greeting", snapshot([hello]), 1],
  ["what another agent asked", snapshot([{ ...hello, authorId: "g2" }]), 0],
  ["the end of a long talk", snapshot([hello], { has_older: true }), 0],
])("Below %s there are first questions, or none", async (_name, shown, count) => {
  await show(shown);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(question.elements()).toHaveLength(count);
});

test("What a first question took the place of comes back by undo", async () => {
  await show(snapshot([hello]));
  const composer = page.getByPlaceholder(/^Reply/);
  await composer.click();
  await userEvent.keyboard("Dear Fern");
  await question.click();
  await expect.element(composer).toHaveValue("Grow a tree");
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(composer).toHaveValue("Dear Fern");
});

test("Who listens hears of a step that failed, whatever the agent says", async () => {
  const items = [
    { status: "done", text: "Look" },
    { status: "failed", text: "Run `make`" },
  ] as const;
  await show(snapshot([{ ...hello, blocks: [{ type: "steps", items }, ...hello.blocks] }]));
  await expect
    .element(page.getByRole("row").first())
    .toHaveAccessibleName(/Hello there\s+Failed: Run make$/);
});
