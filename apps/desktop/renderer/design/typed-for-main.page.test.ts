/*
 * Plays both windows on one page: `takeKeys` catches the typing, and `writeWhatWasTyped` puts it
 * into the dialog's field.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { takeKeys, writeWhatWasTyped } from "./typed-for-main.ts";

test.each(["before", "after"])(
  "what is typed before the main window has the focus is in the field that opens there %s it",
  async (when) => {
    document.body.innerHTML = `<textarea></textarea><div role="dialog"><input></div>`;
    const message = document.querySelector("textarea") as HTMLTextAreaElement;
    const field = document.querySelector("input") as HTMLInputElement;
    onTestFinished(writeWhatWasTyped());
    message.focus();
    takeKeys();
    // Enter adds nothing to a single-line input, hence "orva".
    await userEvent.keyboard("orv{Enter}a");
    if (when === "before") field.focus();
    else {
      // Nothing follows in focus, so the words are sent while no dialog field is there to take
      // them, and must wait for `focusin`.
      (document.activeElement as HTMLElement).blur();
      // The window has heard of the words by then.
      await new Promise((resolve) => setTimeout(resolve, 100));
      field.focus();
    }
    await vi.waitFor(() => expect(field.value).toBe("orva"));
    await userEvent.keyboard("ne");
    expect([message.value, field.value]).toEqual(["", "orvane"]);
  },
);
