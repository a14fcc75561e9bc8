/** Members that are undefined are left out: they would hide what they are laid over. */
export function definedOnly<Members extends object>(members: Members): Partial<Members> {
  const kept: Partial<Members> = {};
  for (const name in members) if (members[name] !== undefined) kept[name] = members[name];
  return kept;
}
