/*
 * Tries the undo of text fields with real key presses in a browser, as it depends on the events
 * that these set off.
 */
import { expect, test } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import { ownTypingUndo, writeInto } from "./typing-undo.ts";

function fieldWith(text: string): HTMLTextAreaElement {
  // Calling this in each test is harmless: the same listener isn't added twice.
  ownTypingUndo();
  const field = document.createElement("textarea");
  document.body.append(field);
  field.value = text;
  field.focus();
  return field;
}

const undo = () => userEvent.keyboard("{Control>}z{/Control}");

test("Undo shows the place in a long text where it has changed something", async () => {
  const field = fieldWith("line\n".repeat(50));
  let timesLeft = 0;
  field.addEventListener("blur", () => {
    timesLeft += 1;
  });
  field.setSelectionRange(0, 0);
  await userEvent.keyboard("abc");
  field.setSelectionRange(250, 250);
  field.scrollTop = field.scrollHeight;
  await undo();
  expect([field.value.slice(0, 5), field.selectionStart, field.scrollTop]).toEqual([
    "line\n",
    0,
    0,
  ]);
  // `showCaret` blurs the field to make it scroll, which its listeners mustn't notice.
  expect(timesLeft).toBe(0);
});

test("What the page has written or emptied since isn't undone, nor is a field that was left", async () => {
  const field = fieldWith("");
  await userEvent.keyboard("sent");
  field.value = "";
  writeInto(field, "ahead");
  await userEvent.keyboard(" of it");
  // The third undo finds nothing older: the page's emptying began a new history, so "sent" can't
  // return.
  for (const text of ["ahead", "", ""]) {
    await undo();
    expect(field.value).toBe(text);
  }
  await userEvent.keyboard("other");
  field.blur();
  // The key now lands outside any text field, where the browser's own undo would still change the
  // one just left.
  await undo();
  expect(field.value).toBe("other");
});

test("Undo leaves what stands before a word that is being composed", async () => {
  const field = fieldWith("");
  await userEvent.keyboard("Mt ");
  await cdp().send("Input.imeSetComposition", { text: "ふじ", selectionStart: 2, selectionEnd: 2 });
  // Must do nothing while the word is open, or "Mt " would be lost.
  await undo();
  await cdp().send("Input.insertText", { text: "富士" });
  expect(field.value).toBe("Mt 富士");
  await undo();
  expect(field.value).not.toContain("富士");
});
