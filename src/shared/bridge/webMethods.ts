import { type AnyRequest, type BridgeTable, isMember } from './define';
import { bridgeTable } from './table';

/** What a browser page of the web console may call, by the member's path in the bridge ("cowork.startSession"). */
export const webMethods: ReadonlyMap<string, AnyRequest> = new Map(collect(bridgeTable, ''));

function collect(table: BridgeTable, path: string): [string, AnyRequest][] {
  return Object.entries(table).flatMap(([name, entry]) => {
    if (!isMember(entry)) return collect(entry, `${path}${name}.`);
    return entry.kind === 'request' && entry.web ? [[`${path}${name}`, entry] as [string, AnyRequest]] : [];
  });
}
