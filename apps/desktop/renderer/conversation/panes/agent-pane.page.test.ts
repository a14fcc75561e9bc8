/*
 * Shows the whole application in a browser over a double of the core and checks what the user sees
 * of a conversation with one agent. The helper `show` mounts it and waits for the greeting, so
 * each test starts from a drawn conversation. To change something later, a test first replaces an
 * entry in the double's answers and then emits the event, so that whatever is asked after the
 * event gets the new answer. What is tried are the first questions, the draft, archiving, the
 * names that rows are read out by, and cards.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { message, snapshot, workspaceAnswers } from "../../dev/workspace-answers.ts";

/**
 * The authorId equals the id of the agent below, which makes this a greeting by the agent itself;
 * the table of first questions changes just that.
 */
const hello = { ...message("m1", "agent", "Hello there"), authorId: "g1" };

const fern = {
  id: "g1",
  callsign: "Fern",
  starter_prompts: ["Grow a tree"],
  can: {},
  avatar: null,
  archived_at: null,
};

async function show(conversation: object): Promise<CoreDouble> {
  const core = new CoreDouble({
    ...workspaceAnswers(),
    "conv.open": conversation,
    "agents.get": { agents: [fern] },
  });
  showApplication(core);
  // The same words may stand in more than one place, so the last match is taken; waiting here
  // keeps the tests from acting on a skeleton.
  await expect.element(page.getByText("Hello there").last()).toBeVisible();
  return core;
}
const question = page.getByRole("button", { name: "Grow a tree" });

// Each row touches one condition of isUnanswered: the agent's own greeting passes, while another
// author's id or unloaded older messages give 0.
test.each([
  ["an agent's greeting", snapshot([hello]), 1],
  ["what another agent asked", snapshot([{ ...hello, authorId: "g2" }]), 0],
  ["the end of a long talk", snapshot([hello], { has_older: true }), 0],
])("Below %s there are first questions, or none", async (_name, shown, count) => {
  await show(shown);
  // A count of 0 would also hold before anything is drawn, and toHaveLength does not try again, so
  // the buttons get time to appear first.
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
  // The question replaced the whole draft, so one undo has to bring all of it back.
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(composer).toHaveValue("Dear Fern");
});

test("Words to an agent that somebody archives can still be copied, and deleted", async () => {
  const core = await show(snapshot([hello]));
  await page.getByPlaceholder(/^Reply/).click();
  await userEvent.keyboard("Dear Fern");
  // Any archived_at that is not null or 0 archives the agent; canWrite then turns false and the
  // foot swaps the composer for the leftover draft and the notice.
  core.answers["agents.get"] = { agents: [{ ...fern, archived_at: 1 }] };
  core.emit("agents:w1", "agents_changed");
  await expect.element(page.getByText("This agent is archived")).toBeVisible();
  const left = page.getByText("Dear Fern", { exact: true });
  await expect.element(left).toBeVisible();
  await page.getByRole("button", { name: "Delete" }).click();
  await expect.element(left).not.toBeInTheDocument();
  // The text vanishing from the page is not enough: the last draft saved to the core has to be
  // empty as well, or the words could come back.
  await expect.poll(() => core.called("conv.saveDraft").at(-1)?.text).toBe("");
});

test("No new topic is offered with an archived agent", async () => {
  const core = await show(snapshot([hello]));
  const command = page.getByRole("option", { name: "New topic (Fern)" });
  const item = page.getByRole("menuitem", { name: "New topic" });
  // Both states run in one mounted application, so the second round also shows that an offer
  // already made is withdrawn.
  for (const archived_at of [null, 1]) {
    core.answers["agents.get"] = { agents: [{ ...fern, can: { talk: true }, archived_at }] };
    core.emit("agents:w1", "agents_changed");
    core.emit("navigation", "navigate_to", { workspaceId: "", panel: "command_palette" });
    await expect.element(page.getByRole("group", { name: "Commands" })).toBeVisible();
    // The expected count is 1 for null and 0 for 1; polling lets the list catch up with the event.
    await expect.poll(() => command.elements().length).toBe(archived_at ? 0 : 1);
    await userEvent.keyboard("{Escape}");
    await page.getByTitle("Apples").click();
    if (archived_at) await expect.element(item).toBeDisabled();
    else await expect.element(item).toBeEnabled();
    await userEvent.keyboard("{Escape}");
  }
});

test("Who listens hears of a step that failed, whatever the agent says", async () => {
  const items = [
    { status: "done", text: "Look" },
    { status: "failed", text: "Run `make`" },
  ] as const;
  // The failed step stands before the text, yet the row's name must end with it, and without the
  // backticks around the command.
  await show(snapshot([{ ...hello, blocks: [{ type: "steps", items }, ...hello.blocks] }]));
  await expect
    .element(page.getByRole("row").first())
    .toHaveAccessibleName(/Hello there\s+Failed: Run make$/);
});

test("What is filled into a card while its agent writes is there after a look elsewhere", async () => {
  const core = await show(snapshot([hello]));
  const ui = { state: { tree: "" }, children: [{ type: "input", bind: "tree", label: "Tree" }] };
  // Has the same message id as the finished message below, by which hasArrived knows that the
  // answer is in the list.
  const preview = { message_id: "m2", sender_name: "Fern", content: "Which one?", ui, stage: "" };
  core.emit("conv:session:s1", "preview_snapshot", { convStreamId: "session:s1", preview });
  const field = page.getByRole("textbox", { name: "Tree" });
  // Forced, so the click does not wait for the field to hold still.
  await field.click({ force: true });
  await userEvent.keyboard("Apple");
  const card = { type: "ui", id: "m2:card", spec: ui } as const;
  const asked = message("m2", "agent", "Which one?");
  core.answers["conv.open"] = snapshot([hello, { ...asked, blocks: [...asked.blocks, card] }]);
  core.emit("conv:session:s1", "conversation_changed");
  // From here the stored message has taken the preview's place; what was typed must have outlived
  // that change of source.
  await expect.element(page.getByText("Writing a reply")).not.toBeInTheDocument();
  await expect.element(field).toHaveValue("Apple");
  await page.getByRole("button", { name: "Members" }).click();
  // Makes sure that the card is really gone from the page, so that the value found after coming
  // back was kept outside the field.
  await expect.element(field).not.toBeInTheDocument();
  core.emit("navigation", "navigate_to", { workspaceId: "w1", convStreamId: "session:s1" });
  await expect.element(field).toHaveValue("Apple");
});
