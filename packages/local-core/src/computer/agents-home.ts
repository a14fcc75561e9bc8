// The folders in which agents work on this computer lie in one that people find in their home.

import { accessSync, constants } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { isOpenToOthers } from "@orvane/agent-host";
import type { Store } from "../store/store.ts";

export const agentsHome = () => join(homedir(), "Orvane");

const tables = ["computers", "agents", "lent_computers", "lent_circles"];

/**
 * The data may have moved to another computer or person, or the home has another name by now.
 * Agents go on in folders of the same names there, whether those were brought along or not.
 */
export function followHome(store: Store): void {
  const former = store
    .values<string>("SELECT folder FROM computers UNION SELECT folder FROM lent_computers")
    .map((folder) => folder.replace(/[\\/][^\\/]*$/, ""));
  for (const from of new Set(former)) {
    if (from === agentsHome() || isOurs(dirname(from))) continue;
    store.transaction(() => {
      for (const table of tables)
        for (const folder of store.values<string | null>(`SELECT DISTINCT folder FROM ${table}`))
          if (folder?.startsWith(from) && /[\\/]/.test(folder.charAt(from.length))) {
            const parts = folder.slice(from.length).split(/[\\/]/);
            const moved = join(agentsHome(), ...parts);
            store.run(`UPDATE ${table} SET folder = ? WHERE folder = ?`, moved, folder);
          }
    });
  }
}

/** Another person may have left their home open to everybody. */
function isOurs(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    return !isOpenToOthers(folder);
  } catch {
    return false;
  }
}
