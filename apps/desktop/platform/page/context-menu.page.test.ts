/*
 * Checks that a right-clicked image is copied from the picture its attribute points to, and as the
 * page shows it when that one can't be loaded. The widths tell the two apart: 20 is shown, 80 is
 * whole.
 */
import { WHOLE_PICTURE } from "@orvane/protocol/bridge";
import { expect, test, vi } from "vitest";
import { copyClickedImage, watchContextMenu } from "./context-menu.ts";

const pictureOf = async (width: number) => {
  const canvas = new OffscreenCanvas(width, 10);
  canvas.getContext("2d")?.fillRect(0, 0, width, 10);
  return URL.createObjectURL(await canvas.convertToBlob());
};

test("a picture is copied as it was sent, though the page shows a smaller one", async () => {
  watchContextMenu(() => {});
  const image = new Image();
  image.src = await pictureOf(20);
  document.body.append(image);
  await image.decode();
  const write = vi.spyOn(navigator.clipboard, "write").mockResolvedValue();
  const copiedWidth = async () => {
    // The listener on the window takes the image from this event's path, so it must bubble and
    // come before the copying.
    image.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
    await copyClickedImage();
    const [item] = write.mock.lastCall?.[0] ?? [];
    return (await createImageBitmap(await item!.getType("image/png"))).width;
  };
  expect(await copiedWidth()).toBe(20);
  image.setAttribute(WHOLE_PICTURE, await pictureOf(80));
  expect(await copiedWidth()).toBe(80);
  // It lies at a service, and there is no connection.
  image.setAttribute(WHOLE_PICTURE, "blob:gone");
  expect(await copiedWidth()).toBe(20);
});
