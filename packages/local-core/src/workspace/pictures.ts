// Pictures of people, agents, groups and workspaces are told to everybody with every list:
// only their address is, never what they show.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { fail } from "../failure.ts";
import { toStored } from "../store/rows.ts";

const LONGEST_ADDRESS = 2000;
/** A family of four, each with a colour of their own, takes 27. */
const LONGEST_SIGN = 40;
const COLOR = /^#[\da-f]{6}$/i;

export function pictureAddress<Picture extends string | null>(picture: Picture): Picture {
  if (picture !== null && picture.length > LONGEST_ADDRESS)
    fail(
      "validation",
      "invalid_argument",
      `A picture's address has at most ${LONGEST_ADDRESS} characters`,
    );
  return picture;
}

/** Agents, groups and workspaces store a picture with its color. */
export function storedPicture(picture: AvatarValue | null | undefined): string | null {
  if (!picture) return null;
  const { kind, value, color } = picture;
  if (kind !== "image" && value.length > LONGEST_SIGN)
    fail("validation", "invalid_argument", "An emoji or a shape is a single sign");
  const isColor = color !== null && COLOR.test(color);
  return toStored({ kind, value: pictureAddress(value), color: isColor ? color : null });
}
