/*
 * Checks that text which looks like a placeholder survives the runtime's own filling when a user
 * typed it into an MCP server's settings.
 */
import type { ResolvedMcpServer } from '@main/mcp';
import { fillPlaceholders } from '@runtime/config/placeholders';
import { expect, test } from 'vitest';
import { UserSecrets } from '../userSecrets';
import { buildOpenClawMcpServers } from './mcp';

test('a server gets what was typed for it, never a variable of the gateway', () => {
  // The backslash keeps the template literal from interpolating, so the string really contains a
  // dollar sign and braces.
  const typed = `\${CRUBEL_APIKEY}`;
  const servers: ResolvedMcpServer[] = [
    {
      name: 'local',
      transportType: 'stdio',
      command: `/bin/${typed}`,
      args: ['plain', typed],
      env: { KEY: typed, CRUBELAI_KEY: typed, CRUBELAI_PLAIN: '/node' },
    },
    { name: 'remote', transportType: 'http', url: `https://a.example/?key=${typed}`, headers: { 'x-key': typed } },
  ];
  const secrets = new UserSecrets();
  const written = buildOpenClawMcpServers(servers, secrets);
  expect(written.local).toMatchObject({ env: { CRUBELAI_PLAIN: '/node' } });
  // Defines a gateway variable of the very name that was typed. Were the typed text written
  // unprotected, this value would turn up in the result.
  const variables = new Map(Object.entries({ ...secrets.variables, CRUBEL_APIKEY: 'sk-secret' }));
  expect(fillPlaceholders(written, variables)).toEqual({
    local: { command: `/bin/${typed}`, args: ['plain', typed], env: (servers[0] as { env: object }).env },
    remote: {
      url: `https://a.example/?key=${typed}`,
      headers: { 'x-key': typed },
      transport: 'streamable-http',
    },
  });
});
