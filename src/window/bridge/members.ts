import { type BridgeMember, type BridgeTable, isMember } from '@shared/bridge/define';

/** Builds the objects of the bridge. `path` is the member's in the table: "cowork.startSession". */
export function makeMembers(
  table: BridgeTable,
  makeMember: (member: BridgeMember, path: string) => unknown,
  parent = '',
): Record<string, any> {
  const entries = Object.entries(table).map(([name, entry]) => {
    const path = parent + name;
    return [name, isMember(entry) ? makeMember(entry, path) : makeMembers(entry, makeMember, `${path}.`)];
  });
  return Object.freeze(Object.fromEntries(entries));
}
