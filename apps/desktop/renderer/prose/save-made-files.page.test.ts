/*
 * Runs the whole application in a browser page against a core with prepared answers, and checks
 * what leaves a message when its code and its table are copied or saved. The answers have to be
 * set before the application is shown, as it asks for the conversation by the route in its
 * address. Saving ends in calls of system.saveText, which the core counts over the whole test;
 * copying ends in spies on the clipboard.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { orchardCore } from "../dev/orchard.ts";
import { showApplication } from "../dev/show.tsx";
import { message, snapshot } from "../dev/workspace-answers.ts";

const address = location.href;
afterEach(() => history.replaceState(null, "", address));

test("code and tables of a message are saved through the shell, under names of their kind", async () => {
  await page.viewport(920, 720);
  const route = encodeURIComponent("/conv/session%3Afern");
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=${route}`);
  const core = orchardCore();
  // Each row tries another rule: a formula, a full address, an amount below zero, a "|" inside
  // code, a link with other words, an address without its scheme, and a note.
  const rows =
    "| Öak | $x^2$ |\n| https://a.example/x | -5 % |\n| `a|b` | =SUM(1) |\n| [b](https://b.example) | -A1 |\n| www.c.example | 5[^1] |";
  const text = `\`\`\`js\nlet a = 1;\n\`\`\`\n\n| Tree | Age |\n| - | - |\n${rows}\n\n[^1]: About`;
  core.answers["conv.open"] = snapshot([message("m1", "agent", text)], {
    conv_stream_id: "session:fern",
  });
  core.answers["system.saveText"] = {};
  showApplication(core);

  // The formula is drawn later than the text around it, and the exports read the page as drawn.
  await vi.waitFor(() => expect(document.querySelector("[data-formula]")).not.toBeNull());
  const writeText = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  await userEvent.click(page.getByRole("button", { name: "Copy" }).first());
  // A terminal would run it at once if its end came along.
  expect(writeText).toHaveBeenCalledExactlyOnceWith("let a = 1;");
  await userEvent.click(page.getByRole("button", { name: "Save code" }));
  await userEvent.click(page.getByRole("button", { name: "Save table" }));
  await userEvent.click(page.getByRole("button", { name: "CSV" }));
  await vi.waitFor(() => expect(core.called("system.saveText")).toHaveLength(2));
  // The calls stand in the order of the clicks, code first.
  const [code, table] = core.called("system.saveText");
  expect(code).toEqual({ suggestedName: "file.js", text: "let a = 1;\n" });
  // "-5 %" is an amount and stays bare, while "=SUM(1)" and "-A1" get an apostrophe.
  expect(table).toEqual({
    suggestedName: "table.csv",
    text: "\ufeffTree,Age\nÖak,$x^2$\nhttps://a.example/x,-5 %\na|b,'=SUM(1)\n[b](https://b.example/),'-A1\nwww.c.example,5[1]",
  });
  const write = vi.spyOn(navigator.clipboard, "write").mockResolvedValue();
  await userEvent.click(
    document.querySelector("[data-streamdown=table-wrapper] button") as Element,
  );
  await userEvent.click(page.getByRole("button", { name: "TSV" }));
  const html = await write.mock.calls[0]?.[0][0]?.getType("text/html");
  // Spreadsheets take this one, and would calculate it.
  expect(await html?.text()).toMatch(/<td [^>]*sdnum="[^"]*@"[^>]*>=SUM/);
  await userEvent.click(page.getByRole("button", { name: "Save table" }));
  await userEvent.click(page.getByRole("button", { name: "Markdown" }));
  // Copying as TSV saved nothing, so this is the third call.
  await vi.waitFor(() => expect(core.called("system.saveText")).toHaveLength(3));
  // Markdown is not calculated, so "=SUM(1)" and "-A1" come without an apostrophe here.
  expect(core.called("system.saveText")[2]).toEqual({
    suggestedName: "table.md",
    text: `| Tree | Age |\n| --- | --- |\n${rows
      .replace("a|b", "a\\|b")
      .replace("b.example", "b.example/")
      .replace("www.c.example", "[www.c.example](https://www.c.example/)")
      .replace("[^1]", "[1]")}`,
  });
});
