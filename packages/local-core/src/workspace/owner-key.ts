// Accounts of servers belong to a person in one workspace. This is how connectors,
// which know neither, tell them apart.

export function ownerKey(workspaceId: string, personId: string): string {
  return `${workspaceId} ${personId}`;
}

export function readOwnerKey(key: string): {
  readonly workspaceId: string;
  readonly personId: string;
} {
  const [workspaceId = "", personId = ""] = key.split(" ");
  return { workspaceId, personId };
}
