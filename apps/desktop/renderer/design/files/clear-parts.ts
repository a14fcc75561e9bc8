/** Drawings are often black or white on nothing, and would vanish on a ground of one colour. */
export const behindClearParts =
  "bg-[repeating-conic-gradient(#c8c8c8_0_25%,#fff_0_50%)] bg-[length:1rem_1rem]";
