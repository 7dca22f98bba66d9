import { isRecord, recordOf } from '@shared/json';
import type { OpenClawConfig } from '@shared/runtime/config';
import { fillPlaceholders } from './placeholders';

export interface ParsedConfig {
  config: OpenClawConfig;
  /** Lists what was disabled or ignored, one line each. */
  notes: string[];
}

/** In these sections a member with a missing secret is dropped, and the others still work. */
const SECTIONS_OF_MEMBERS = [
  ['models', 'providers', 'provider'],
  ['mcp', 'servers', 'MCP server'],
  ['plugins', 'entries', 'plug-in'],
] as const;

const KNOWN_SECTIONS: ReadonlySet<string> = new Set<keyof OpenClawConfig>([
  'gateway',
  'models',
  'agents',
  'bindings',
  'session',
  'commands',
  'tools',
  'browser',
  'skills',
  'cron',
  'plugins',
  'mcp',
  'channels',
  'meta',
]);

/** Parses `openclaw.json`. Throws if it is not a JSON object. */
export function parseConfig(text: string, variables: ReadonlyMap<string, string>): ParsedConfig {
  const written: unknown = JSON.parse(text);
  if (!isRecord(written)) throw new Error('the configuration must be a JSON object');

  const notes: string[] = [];
  const config = fillPlaceholders(written, variables) as Record<string, any>;
  // Don't fill placeholders here: the agents' names and texts are sent to models, which would then see secrets.
  if (isRecord(written.agents)) config.agents.list = written.agents.list;
  for (const [section, list, kind] of SECTIONS_OF_MEMBERS) {
    const members = (written[section] as Record<string, unknown> | undefined)?.[list];
    if (!isRecord(members)) continue;
    for (const [id, member] of Object.entries(members)) {
      const missing = new Set<string>();
      fillPlaceholders(member, variables, missing);
      if (missing.size === 0 && isRecord(member)) continue;
      delete config[section][list][id];
      notes.push(`${kind} ${id} is off: ${missing.size ? `${[...missing].join(', ')} is not set` : 'not an object'}`);
    }
  }
  const passedOver = [
    ...Object.keys(config).filter(key => !KNOWN_SECTIONS.has(key)),
    ...Object.keys(recordOf(config.channels)).map(id => `channel ${id}`),
  ];
  if (passedOver.length) notes.push(`passed over: ${passedOver.join(', ')}`);
  return { config, notes };
}
