// Short stand-ins for long texts that are only compared with each other.

/** Of 64 bits. Whoever wants two texts with the same one can find them. */
export function digestOf(text: string): string {
  let [one, other] = [3_735_928_559, 1_103_547_991];
  const take = (unit: number) => {
    one = Math.imul(one ^ unit, 2_654_435_761);
    other = Math.imul(other ^ unit, 1_597_334_677);
  };
  take(text.length);
  for (let at = 0; at < text.length; at++) take(text.charCodeAt(at));
  const mix = (near: number, far: number) =>
    Math.imul(near ^ (near >>> 16), 2_246_822_507) ^ Math.imul(far ^ (far >>> 13), 3_266_489_909);
  const last = mix(one, other);
  return [mix(other, last), last]
    .map((half) => (half >>> 0).toString(16).padStart(8, "0"))
    .join("");
}
