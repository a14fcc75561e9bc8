import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { showDialog } from "./dialogs.ts";
import type { Layer } from "./layer.ts";

test("who listens hears the whole question before they can say yes, also with two of them", async () => {
  const layer = { add: (child: HTMLElement) => document.body.append(child) } as Layer;
  const ask = (message: string, detail: string) => {
    const options = { message, detail, buttons: ["Yes", "No"], defaultId: 0, cancelId: 1 };
    showDialog(layer, options, () => undefined);
    const dialog = page.getByRole("dialog", { name: message, includeHidden: true });
    return expect.element(dialog).toHaveAccessibleDescription(`${message} ${detail}`);
  };
  await ask("Connect this computer?", "Agents can run programs on it.");
  await ask("Quit?", "Two answers are on their way.");
});
