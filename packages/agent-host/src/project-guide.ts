// A program that takes no settings from a project doesn't take its guide for agents either. This
// sends it there. It reads the guide as any other file: a link to elsewhere needs a yes.

import { join } from "node:path";

export const projectGuideIn = (ours: string) => join(ours, "project-guide.md");

export const projectGuide =
  "If the folder that you work in holds an AGENTS.md, read it before you begin, and keep to it.\n";
