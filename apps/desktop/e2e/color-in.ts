/** An expression for the colour of a picture at a point, as red, green and blue. */
export const colorIn = (picture: string, x: number, y: number) => `(async () => {
  const picture = Object.assign(new Image(), { src: ${picture} });
  await picture.decode();
  const canvas = new OffscreenCanvas(1, 1).getContext("2d");
  canvas.drawImage(picture, ${-x}, ${-y});
  return [...canvas.getImageData(0, 0, 1, 1).data];
})()`;
