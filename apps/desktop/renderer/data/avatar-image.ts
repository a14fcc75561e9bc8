// Avatar pictures: the built-in ones by shape and colour, and the one that a name
// always gets while nobody has chosen another.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { sizedImageUrl, toFaceUrl } from "./media-url.ts";

/**
 * The order counts: generatedAvatar picks by position, so moving, adding or removing an entry
 * changes the faces people already have.
 */
export const avatarColors = [
  { id: "yellow", hex: "#FDD03C" },
  { id: "pink", hex: "#F671A6" },
  { id: "orange", hex: "#FD9140" },
  { id: "blue", hex: "#679EFD" },
  { id: "cyan", hex: "#5CD1EE" },
  { id: "purple", hex: "#B77FF9" },
  { id: "mint", hex: "#5DDCAA" },
  { id: "coral", hex: "#F9778C" },
] as const;

/**
 * Picked by position with a mask of 7, so there must be eight, in this order.
 */
export const avatarShapes = [
  "corner",
  "tee",
  "fold",
  "arch",
  "bar",
  "corner-mirror",
  "square",
  "fold-mirror",
] as const;

/** Pictures of trades, each in its colour. */
export const roleColors: Readonly<Record<string, string>> = {
  orvane: "orange",
  designer: "pink",
  secretary: "purple",
  engineer: "cyan",
  growth: "coral",
  analyst: "blue",
  health: "mint",
  kuakua: "yellow",
};

/** Names that the product itself uses keep their face. */
const personaPictures = new Map([
  ["orvane", { shape: "corner", color: "yellow" }],
  ["vave", { shape: "tee", color: "pink" }],
  ["zivu", { shape: "fold", color: "orange" }],
  ["zaza", { shape: "arch", color: "blue" }],
]);

/**
 * FNV-1a over UTF-16 units, not bytes. Math.imul keeps the product to 32 bits, and the last shift
 * makes it unsigned, so that a remainder is never negative.
 */
function fnv1a32(text: string): number {
  let hash = 2_166_136_261;
  for (let at = 0; at < text.length; at += 1)
    hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619);
  return hash >>> 0;
}

export interface GeneratedAvatar {
  readonly shapeId: string;
  readonly colorId: string;
  readonly color: string;
  readonly src: string;
}

/**
 * Case and outer spaces don't count: " Vave " finds the persona "vave" and gets
 * /avatars/orvane/tee-pink.svg.
 */
export function generatedAvatar(name: string): GeneratedAvatar {
  const seed = name.trim().toLowerCase();
  const hash = fnv1a32(seed);
  const persona = personaPictures.get(seed);
  const color = persona?.color ?? avatarColors[hash % 8]?.id ?? "yellow";
  // The colour uses the lowest three bits of the hash. The shape mixes bits 8 to 10 with 16 to 18,
  // so it doesn't simply follow the colour.
  const shapeId = persona?.shape ?? avatarShapes[((hash >>> 8) ^ (hash >>> 16)) & 7] ?? "square";
  const hex = avatarColors.find(({ id }) => id === color)?.hex ?? "";
  return { shapeId, colorId: color, color: hex, src: `/avatars/orvane/${shapeId}-${color}.svg` };
}

/**
 * A hue from 0 to 359. Unlike the pictures, it takes the text as it stands, so case and spaces
 * matter.
 */
export function nameHue(text: string): number {
  return fnv1a32(text) % 360;
}

/**
 * Only the colour is captured: tee-smile-pink.svg gives "pink".
 */
const catalogPicture = new RegExp(
  `^/avatars/orvane/(?:${avatarShapes.join("|")})(?:-smile)?-(${avatarColors.map(({ id }) => id).join("|")})\\.svg$`,
);

export function builtinAvatarColor(value: string | null | undefined): string | null {
  const role = /^\/avatars\/roles\/(\w+)\.svg$/.exec(value ?? "")?.[1];
  // A role picture takes its colour from the table: engineer gives cyan, and so #5CD1EE. An
  // unknown role matches neither pattern and ends as null.
  const id = (role && roleColors[role]) ?? catalogPicture.exec(value ?? "")?.[1];
  return avatarColors.find((color) => color.id === id)?.hex ?? null;
}

export function isBuiltinAvatar(value: string | null | undefined): boolean {
  return builtinAvatarColor(value) !== null;
}

export function imageAvatar(url: string | null | undefined): AvatarValue | null {
  return url ? { kind: "image", value: url, color: null } : null;
}

export function sameAvatar(
  left: AvatarValue | null | undefined,
  right: AvatarValue | null | undefined,
): boolean {
  // Null and undefined are alike here: two absent avatars are the same, one absent is not.
  if (!left || !right) return !left && !right;
  return left.kind === right.kind && left.value === right.value && left.color === right.color;
}

export function avatarImageSrc(
  avatar: AvatarValue | null | undefined,
  name?: string,
): string | null {
  if (avatar?.kind === "image") {
    // Built-in pictures keep their path; others are asked for at size 480.
    return isBuiltinAvatar(avatar.value)
      ? avatar.value
      : toFaceUrl(sizedImageUrl(avatar.value, 480));
  }
  // A name helps only where there is no avatar at all. One of another kind gives null.
  return !avatar && name?.trim() ? generatedAvatar(name).src : null;
}
