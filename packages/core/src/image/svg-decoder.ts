import type { SvgDecoder } from "./svg-picture.ts";

/** What draws the pictures is fetched with the first. It needs a page: workers have no image elements. */
export const defaultSvgDecoder: SvgDecoder = async (part, target) => {
  const { drawSvg } = await import("./draw-svg.ts");
  return (await drawSvg(part, target)).canvas.transferToImageBitmap();
};
