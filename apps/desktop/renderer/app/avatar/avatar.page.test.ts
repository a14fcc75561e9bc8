/*
 * Drives the avatar dialog of a workspace in a browser page against a double of the core, so
 * picking, preparing and saving run through the application while the test decides how uploads are
 * answered. Before each test the dialog is opened through the menus and the image tab chosen. The
 * tests then put files into the hidden input, hold uploads back where their order matters, and
 * read what was sent from the calls that the double recorded.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { behindClearParts } from "../../design/files/clear-parts.ts";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

let core: CoreDouble;
beforeEach(async () => {
  await page.viewport(1320, 840);
  core = orchardCore();
  // The address repeats the name that was sent, so a saved avatar shows which upload it came from.
  core.answers["transfer.upload"] = ({ name }: { readonly name: string }) => ({
    file_url: `/api/app/files/${name}`,
  });
  showApplication(core);
  await page.getByRole("button", { name: /ada@example.com/ }).click();
  await page.getByRole("menuitem", { name: "Account settings" }).click();
  await page.getByRole("button", { name: "General" }).click();
  await page.getByRole("button", { name: "Edit space" }).click();
  await page.getByRole("radio", { name: "Image" }).click();
});

const save = () => page.getByRole("button", { name: "Save", exact: true });
/**
 * Other requests of the application are recorded as well; only those that change something by
 * PATCH matter here.
 */
const saved = () => core.called("api.request").filter(({ method }) => method === "PATCH");

/**
 * Bytes as a text with one character for each, which is the form `pick` reads. Picked files begin
 * with these unless a test says otherwise.
 */
const dot = atob("R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=");

/**
 * Makes a file of exactly `size` bytes. Past the end of `begins`, `charCodeAt` gives NaN, which a
 * Uint8Array stores as 0, so the rest is filled with zeros. A file list can't be constructed
 * directly, hence the DataTransfer, and setting `files` fires no event, hence the dispatched
 * `change`.
 */
function pick(name: string, { type = "image/png", size = 50, begins = dot } = {}): void {
  const input = document.querySelector<HTMLInputElement>("input[type=file][accept='image/*']");
  const files = new DataTransfer();
  files.items.add(
    new File([Uint8Array.from({ length: size }, (_, at) => begins.charCodeAt(at))], name, { type }),
  );
  if (input) input.files = files.files;
  input?.dispatchEvent(new Event("change", { bubbles: true }));
}

test("Of two pictures the later one stays, though its upload ends first", async () => {
  const finishFirst = core.hold("transfer.upload");
  pick("first.png");
  await vi.waitFor(() => expect(core.called("transfer.upload")).toHaveLength(1));
  await expect.element(save()).toBeDisabled();
  // Asked for only after the first upload has arrived, so that each finisher belongs to its own
  // picture.
  const finishSecond = core.hold("transfer.upload");
  pick("second.png");
  await vi.waitFor(() => expect(core.called("transfer.upload")).toHaveLength(2));
  finishSecond();
  await expect.element(save()).toBeEnabled();
  // This late end must change nothing: the tile carries the key of the second upload by now, and a
  // result with another key is dropped.
  finishFirst();
  await save().click();
  // Picked as second.png but sent as second.webp, since the picture is converted before its
  // upload.
  const avatar = { kind: "image", value: "/api/app/files/second.webp", color: null };
  await vi.waitFor(() => expect(saved()).toMatchObject([{ body: { avatar } }]));
  expect(core.called("transfer.upload")[0]).toMatchObject({
    target: { kind: "workspace", id: "w1" },
  });
});

test("What is no picture, or too large a one, is refused with its name", async () => {
  pick("plan.pdf", { type: "application/pdf" });
  await expect.element(page.getByText('"plan.pdf" is not an image')).toBeVisible();
  // The limit is 1.4 × 1024 × 1024 = 1,468,006.4 bytes, so this file is just over it and the next
  // one, a byte smaller, just fits.
  pick("huge.png", { size: 1_468_007 });
  await expect.element(page.getByText('"huge.png" exceeds the 1.4MB limit')).toBeVisible();
  pick("large.png", { size: 1_468_006 });
  await expect.element(save()).toBeEnabled();
  await page.getByRole("button", { name: "Remove image" }).click();
  await expect.element(page.getByRole("radio", { name: "Initial" })).toBeChecked();
  // Only large.png reached the core; the two refused files were stopped before any upload.
  expect(core.called("transfer.upload")).toHaveLength(1);
});

test("A picture that can't be shown is refused before it is anybody's face", async () => {
  // The type begins with "image/", so the first check lets it through and a tile appears. The
  // failure comes after that, before anything is sent.
  pick("holiday.heic", { type: "image/heic", begins: "ftypheic" });
  await expect.element(page.getByText("holiday.heic")).toBeVisible();
  await expect.element(page.getByText("Failed")).toBeVisible();
  await expect.element(save()).toBeDisabled();
  expect(core.called("transfer.upload")).toEqual([]);
});

test("A face with clear parts stands on what lies around it, as it will elsewhere", async () => {
  // Held back so that the tile still shows its preview during the checks.
  const finish = core.hold("transfer.upload");
  pick("ghost.png");
  const face = page.getByRole("img", { name: "Preview" });
  // Other pictures have a ground of their own from here on.
  await expect.element(face).toHaveClass(behindClearParts);
  // The class is there, but the tile's own `bg-none!` overrules the ground it would draw.
  expect(getComputedStyle(face.element()).backgroundImage).toBe("none");
  finish();
});

test("A face doesn't tell where its photo was taken", async () => {
  // The text after the picture bytes plays the part of place data. It has to be gone from what is
  // sent, which begins with RIFF as WebP files do.
  pick("garden.jpg", { type: "image/jpeg", begins: `${dot}52.5N` });
  await expect.element(save()).toBeEnabled();
  const [sent] = core.called("transfer.upload");
  expect(sent).toMatchObject({ name: "garden.webp", mimeType: "image/webp" });
  const bytes = atob(String(sent?.data));
  expect(bytes).toMatch(/^RIFF/);
  expect(bytes).not.toContain("52.5N");
});

// Both rows pick a file called dance.gif. The second differs in the four bytes after the first
// six, where a GIF keeps its width and height. The first is sent as the GIF it is, the second as
// WebP.
test.each([
  ["dance.gif", "image/gif", dot],
  // Nobody draws so many dots for every frame.
  ["dance.webp", "image/webp", `${dot.slice(0, 6)}\xd0\x07\xdc\x05${dot.slice(10)}`],
])("A picture that moves becomes the face %s", async (name, mimeType, begins) => {
  pick("dance.gif", { type: "image/gif", begins });
  await expect.element(save()).toBeEnabled();
  expect(core.called("transfer.upload")).toMatchObject([{ name, mimeType }]);
});

test("An emoji is saved with its colour once one was picked", async () => {
  await page.getByRole("radio", { name: "Emoji" }).click();
  await expect.element(save()).toBeDisabled();
  // A colour chosen before the emoji is kept in the editor's choice, so it is saved along with the
  // emoji picked next.
  await page.getByRole("button", { name: "#d9efd6" }).click();
  await page.getByRole("radio", { name: "😀", exact: true }).click();
  await save().click();
  const avatar = { kind: "emoji", value: "😀", color: "#d9efd6" };
  await vi.waitFor(() => expect(saved()).toMatchObject([{ body: { avatar } }]));
});
