// Codex knows a permission profile only if it was started with it; what its adapter tells it later
// comes too late for that. So the adapter starts Codex through a small script of ours, and what
// stands there counts more than any settings of a person or a project.

import { join } from "node:path";

const PROFILE = "orvane";
/** The adapter's name for it. */
export const codexMode = `permission-profile:${PROFILE}`;

export const codexLauncherIn = (folder: string) => join(folder, "codex.mjs");

const settings: Readonly<Record<string, unknown>> = {
  default_permissions: PROFILE,
  // A person's own settings may have a model say yes in their place.
  approval_policy: "on-request",
  approvals_reviewer: "user",
  // Keys for other services stand in the environment.
  "shell_environment_policy.inherit": "core",
  // Settings of a project count from the agent's own folder alone, where a person has seen them.
  project_root_markers: [],
};

/** The adapter tells Codex these anew with each session, and so they go to the adapter. */
export const codexConfig = JSON.stringify({
  features: {
    // Nobody would hear the questions of its helpers, nor how their commands end.
    multi_agent: false,
    multi_agent_v2: false,
    // Commands would begin with a copy of the shell's settings from Codex's own folder, which is
    // closed to them. Without it, the shell reads its settings itself.
    shell_snapshot: false,
  },
});

/** What commands may read without a question. They can't write, and reach no network. */
const readable = [":minimal", ":workspace_roots"];

const told = Object.entries(settings).map(([name, value]) => `${name}=${JSON.stringify(value)}`);

export const codexLauncher = `#!/usr/bin/env node
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { pathToFileURL } from "node:url";

const start = join("@openai", "codex", "bin", "codex.js");
const packages = (process.env.PATH ?? "")
  .split(delimiter)
  .map((folder) => join(folder, ".."))
  .find((folder) => existsSync(join(folder, start)));
if (!packages) throw new Error("The adapter came without Codex");
// Codex itself runs around each command, and has to be readable for that.
const readable = [...${JSON.stringify(readable)}, join(packages, "@openai")];
const rights = readable.map((place) => JSON.stringify(place) + '="read"').join();
const told = [...${JSON.stringify(told)}, "permissions.${PROFILE}.filesystem={" + rights + "}"];
process.argv.splice(2, 0, ...told.flatMap((setting) => ["-c", setting]));
await import(pathToFileURL(join(packages, start)).href);
`;
