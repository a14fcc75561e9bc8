// Records of computers for tests.

import type {
  ComputerRecord,
  HostStatus,
  LocalAgentProgram,
} from "@orvane/protocol/records/computers";

/**
 * The id is the name in lower case, so program("Codex") has the id "codex". The given fields are
 * spread last and win over the defaults, the id included.
 */
export function program(name: string, fields: Partial<LocalAgentProgram> = {}): LocalAgentProgram {
  return {
    id: name.toLowerCase(),
    name,
    version: "1.2.3",
    ready: true,
    error: null,
    models: [{ id: "__default__", name: "Default" }],
    default_model_id: null,
    custom: false,
    ...fields,
  };
}

/**
 * An online computer with every permission, unless the fields say otherwise. agents is a shortcut
 * that is taken out of the fields and put into capabilities. The spread is shallow: a test that
 * passes can or capabilities replaces the whole object, and with capabilities also the agents.
 */
export function computer(
  id: string,
  { agents = [], ...fields }: Partial<ComputerRecord> & { agents?: readonly LocalAgentProgram[] },
): ComputerRecord {
  return {
    id,
    name: id,
    hostname: "",
    description: "",
    logo_url: null,
    platform: "linux",
    arch: "x86_64",
    model: "",
    state: "online",
    version: "vyn 1.0.0",
    client: null,
    vyn_update: null,
    host_update: null,
    last_seen_at: null,
    created_at: Date.UTC(2026, 2, 2),
    auto_allow: false,
    machine_id: `machine-${id}`,
    can: { edit: true, delete: true, bind_agent: true, auto_allow: true },
    capabilities: { agents },
    ...fields,
  };
}

/**
 * The first argument changes single fields of the workspace link, the second those of the status
 * around it. A workspace_link in the second replaces the merged one altogether.
 */
export function hostStatus(
  link: Partial<HostStatus["workspace_link"]> = {},
  fields: Partial<HostStatus> = {},
): HostStatus {
  return {
    workspace_link: {
      workspace_id: "w1",
      state: "linked",
      computer_id: null,
      computer_use_enabled: false,
      active_computer_use: null,
      ...link,
    },
    install_state: "running",
    machine_id: "",
    keep_awake_on_ac: false,
    permissions: {},
    ...fields,
  };
}
