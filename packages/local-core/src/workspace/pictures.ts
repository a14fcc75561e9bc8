// Pictures of people, agents, groups and workspaces are told to everybody with every list:
// only their address is, never what they show.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { fail } from "../failure.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";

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
export function storedPicture(picture: unknown): string | null {
  if (picture === null || picture === undefined) return null;
  const given = record(picture);
  return JSON.stringify(pictureFrom(text(given, "kind"), text(given, "value"), given));
}

function pictureFrom(kind: string, value: string, given: Arguments): AvatarValue {
  if (kind === "image") return { kind, value: pictureAddress(value), color: null };
  if ((kind !== "emoji" && kind !== "shape") || value.length > LONGEST_SIGN)
    fail("validation", "invalid_argument", "A picture is an image, an emoji or a shape");
  const color = optionalText(given, "color");
  return { kind, value, color: color !== null && COLOR.test(color) ? color : null };
}
