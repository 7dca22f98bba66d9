/*
 * Turns JSON text into server inputs, or into one error code with an optional detail. The parser
 * first settles which object holds the entries, then hands each key and value to a converter that
 * decides between a local command and a remote address. Small helpers reduce loosely typed lists
 * and maps to strings on the way. Nothing is stored here, so the result depends on the text alone.
 */
import { trimmedText } from '@shared/cowork/text';
import { isRecord, recordOf } from '@shared/json';
import type { McpServerInput, McpTransportType } from '@shared/mcp/records';
import type { ValueOf } from '@shared/valueOf';

export const McpJsonImportErrorCode = {
  InvalidJson: 'invalid-json',
  NoServers: 'no-servers',
  MissingName: 'missing-name',
  EntryInvalid: 'entry-invalid',
  DuplicateName: 'duplicate-name',
} as const;
export type McpJsonImportErrorCode = ValueOf<typeof McpJsonImportErrorCode>;

export type McpJsonImportResult =
  { ok: true; servers: McpServerInput[] } | { ok: false; code: McpJsonImportErrorCode; detail?: string };

const fail = (code: McpJsonImportErrorCode, detail?: string) => ({ ok: false, code, detail }) as const;

/** Reads servers in the form in which other programs keep them. One wrong entry refuses them all. */
export function parseMcpServersJson(text: string): McpJsonImportResult {
  let top: unknown;
  try {
    top = JSON.parse(text);
  } catch {
    return fail(McpJsonImportErrorCode.InvalidJson);
  }
  if (!isRecord(top)) return fail(McpJsonImportErrorCode.NoServers);
  // An object under mcpServers wins over one under servers. With neither, the top object itself is
  // the map, so {"a": {"url": "x"}} gives one server named a.
  const listed = [top.mcpServers, top.servers].find(isRecord);
  const looksLikeServer = [top.command, top.url, top.serverUrl].some(value => typeof value === 'string');
  // A lone server has no key to take its name from. Without this check {"command": "npx"} would be
  // read as a map and refused as a wrong entry called command.
  if (!listed && looksLikeServer) return fail(McpJsonImportErrorCode.MissingName);
  const entries = Object.entries(listed ?? top);
  if (entries.length === 0) return fail(McpJsonImportErrorCode.NoServers);

  const servers: McpServerInput[] = [];
  for (const [key, value] of entries) {
    // Names are compared after trimming, so "a" and " a " collide below.
    const name = key.trim();
    const server = name && isRecord(value) && toServer(name, value);
    if (!server) return fail(McpJsonImportErrorCode.EntryInvalid, name || key);
    if (servers.some(other => other.name === name)) return fail(McpJsonImportErrorCode.DuplicateName, name);
    servers.push(server);
  }
  return { ok: true, servers };
}

function toServer(name: string, value: Record<string, unknown>): McpServerInput | undefined {
  const base = { name, description: trimmedText(value.description) };
  const command = trimmedText(value.command);
  // A command decides the matter: a url beside it is ignored.
  if (command) return { ...base, transportType: 'stdio', command, args: textList(value.args), env: textMap(value.env) };
  const url = trimmedText(typeof value.url === 'string' ? value.url : value.serverUrl);
  if (!url) return undefined;
  return {
    ...base,
    transportType: remoteTransport(value.type ?? value.transport, url),
    url,
    headers: textMap(value.headers),
  };
}

const isPlain = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value);

const textList = (value: unknown) =>
  Array.isArray(value) ? value.flatMap(item => (isPlain(item) && String(item).trim()) || []) : [];

function textMap(value: unknown): Record<string, string> {
  const entries = Object.entries(recordOf(value));
  // Only keys are trimmed; values keep their spaces, as in ' Bearer x'.
  return Object.fromEntries(
    entries.flatMap(([key, item]) => (key.trim() && isPlain(item) ? [[key.trim(), String(item)]] : [])),
  );
}

function remoteTransport(named: unknown, url: string): McpTransportType {
  const name = trimmedText(named).toLowerCase();
  if (name === 'sse') return 'sse';
  if (/^(http|streamable[-_]?http)$/.test(name)) return 'http';
  // Reached only when no known type is named. A path ending in /sse, with or without a slash,
  // query or fragment, means sse; /sse-v2 means http.
  return /\/sse\/?(?=[?#]|$)/i.test(url) ? 'sse' : 'http';
}
