// Signs that no font has are all drawn as the same box.

const SIZE = 24;

export function canShow([one = "", other = ""]: readonly string[]): boolean {
  const context = new OffscreenCanvas(SIZE, SIZE).getContext("2d", { willReadFrequently: true });
  if (!context) return true;
  const draw = (sign: string) => {
    context.clearRect(0, 0, SIZE, SIZE);
    context.font = `${SIZE * 0.75}px system-ui, sans-serif`;
    context.fillText(sign, 0, SIZE * 0.8);
    return context.getImageData(0, 0, SIZE, SIZE).data.join();
  };
  return draw(one) !== draw(other);
}
