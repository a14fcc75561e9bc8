// Pictures of people, agents, groups and workspaces are told to everybody with every list:
// only their address is, never what they show.

import { fail } from "../failure.ts";
import { toStored } from "../store/rows.ts";

const LONGEST_ADDRESS = 2000;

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
export const storedPicture = (picture: unknown): string | null => pictureAddress(toStored(picture));
