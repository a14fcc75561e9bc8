import { textDocument } from "@orvane/local-core/office/documents/document";
import type { TestAnswer } from "@orvane/model-servers/test-model-server";
import { expect, test } from "vitest";
import { lendModel } from "./lent-model.ts";
import { press, say, shows } from "./person.ts";

const lent = lendModel();

const using = (name: string, input: unknown): TestAnswer => ({ tools: [{ name, input }] });

test("A model that somebody lends reads a document, draws a card and makes a sheet", async () => {
  const { app, server } = lent;
  const { bytes } = await textDocument({
    title: "Plan",
    subtitle: "",
    markdown: "Plant an oak.",
    author: "",
    language: "en",
    personLanguages: [],
  });
  const file = {
    name: "plan.docx",
    mimeType: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
    data: Buffer.from(bytes).toString("base64"),
  };
  await app.until(`(async () => {
    const { data } = await orvane.query("workspace.getShell", {});
    const workspaceId = data.active_workspace_id;
    const { rows } = (await orvane.query("inbox.open", { workspaceId })).data;
    const convStreamId = "session:" + rows.find(({ kind }) => kind === "session").session_id;
    return (await orvane.command("conv.stageAttachment", {
      workspaceId, convStreamId, files: [${JSON.stringify(file)}],
    })).ok;
  })()`);
  await app.until(shows("plan.docx"));
  const stat = { type: "stat", label: "Trees", value: "{{trees * 2}}" };
  const sheetOf = (tree: string) =>
    using("make_sheet", {
      title: "Trees",
      language: "en",
      columns: [{ title: "Tree" }],
      rows: [[tree]],
    });
  server.answers = [
    using("show_card", { ui: { children: [stat] } }),
    using("show_card", { ui: { state: { trees: 21 }, children: [stat] } }),
    sheetOf("Oak"),
    { text: "An oak it is." },
  ];
  await say(app, "What does it say?");
  await app.until(shows("An oak it is."));
  expect(JSON.stringify(server.requests[0]?.messages)).toContain("Plant an oak.");
  await app.until(
    "[...document.querySelectorAll('bdi')].some(({ textContent }) => textContent === '42')",
  );
  await app.evaluate(`document.querySelector("[title='Trees.xlsx']").click()`);
  await app.until("document.querySelector('[aria-label=\"Close preview\"]')");

  // What is open is the old one once it was corrected.
  server.answers = [sheetOf("Elm"), { text: "An elm, then." }];
  await say(app, "Make that an elm");
  await app.until(shows("There is a newer version."));
  await press(app, "Show it");
  await app.until(`!(${shows("There is a newer version.")})`);
  await press(app, "Close preview");

  // Whatever the server does, there is a reason and a way to go on.
  server.answers = [(response) => response.writeHead(200).end("data: {"), { text: "Again." }];
  await say(app, "And then?");
  await app.until(shows("server failed before the answer"));
  // The row of the conversation, a button as well, tells the same advice in its preview.
  const again =
    "[...document.querySelectorAll('[data-message-id] button')].find(({ textContent }) => textContent === 'Try again')";
  await app.until(`(() => { const found = ${again}; found?.click(); return found; })()`);
  await app.until(shows("Again."));
});

test("What somebody says stands in the composer", async () => {
  const { app } = lent;
  await app.evaluate(`void (navigator.mediaDevices.getUserMedia = async () => {
    const context = new AudioContext();
    const sound = context.createOscillator();
    const microphone = context.createMediaStreamDestination();
    sound.connect(microphone);
    sound.start();
    return microphone.stream;
  })`);
  await press(app, "Voice input");
  // Half a second is too short to be heard.
  await app.until(
    `/0:0[1-9]/.test(document.querySelector("fieldset[aria-label='Voice input']")?.innerText)`,
  );
  await press(app, "Stop and transcribe");
  await app.until("document.querySelector('textarea[data-composer]')?.value === 'by the river'");
});
