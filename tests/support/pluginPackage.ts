/** A server without dependencies. Its only tool says with which settings it was started. */
const SERVER = `
import { createInterface } from 'node:readline';
const { unit } = JSON.parse(process.env.OPENCLAW_PLUGIN_CONFIG);
const answers = {
  initialize: ({ protocolVersion }) => ({
    protocolVersion, capabilities: { tools: {} }, serverInfo: { name: 'weather', version: '1' },
  }),
  'tools/list': () => ({ tools: [{ name: 'forecast', inputSchema: { type: 'object' } }] }),
  'tools/call': () => ({ content: [{ type: 'text', text: 'VERSION: 20 ' + unit }] }),
};
createInterface({ input: process.stdin }).on('line', line => {
  const { id, method, params } = JSON.parse(line);
  if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result: answers[method]?.(params) ?? {} }));
});
`;

/**
 * Goes into the package as `openclaw.plugin.json`, so `server` and `skills` must match the paths
 * that `weatherPlugin` gives its files. Of the settings, the server reads only `unit`, and puts it
 * into its answer: version 2.0.0 started with `kelvins` says `2.0.0: 20 kelvins`. The other fields
 * give the schema more shapes: free text with a description, a whole number with a default, and an
 * object that holds a boolean and a list. A renamed `unit` must be renamed in the server's text
 * too.
 */
const MANIFEST = {
  id: 'weather',
  name: 'Weather',
  description: 'Forecasts for any place',
  server: 'server.mjs',
  skills: 'skills',
  configSchema: {
    type: 'object',
    properties: {
      unit: { type: 'string', enum: ['degrees', 'kelvins'], default: 'degrees' },
      apiKey: { type: 'string', description: 'Ask the weather service for one' },
      days: { type: 'integer', default: 3 },
      display: { type: 'object', properties: { isShort: { type: 'boolean' }, places: { type: 'array' } } },
    },
  },
};

/** A plug-in as its author publishes it, for `NpmRegistry.publish`. */
export const weatherPlugin = (version: string) =>
  [
    { name: '@team/weather-plugin', version },
    {
      'openclaw.plugin.json': JSON.stringify(MANIFEST),
      'server.mjs': SERVER.replace('VERSION', version),
      'skills/umbrella/SKILL.md': '---\nname: Umbrella\ndescription: Says whether to take an umbrella.\n---\nLook up.',
    },
  ] as const;
