import type { startNpmRegistry } from './npmRegistry';

/** Does what the registry's own tool does with the arguments that it is given. */
const TOOL = `#!/usr/bin/env node
const [command, name, option, folder] = process.argv.slice(2);
if (command !== 'install' || option !== '--dir') process.exit(2);
if (name.endsWith('missing')) {
  console.error('\\x1b[31mError: Skill%20not found\\x1b[0m');
  process.exit(1);
}
if (name.endsWith('broken')) {
  console.error('The registry is closed.');
  process.exit(1);
}
const directory = require('path').join(folder, name.split('/').pop());
require('fs').mkdirSync(directory, { recursive: true });
require('fs').writeFileSync(directory + '/SKILL.md', 'From ' + name);
`;

type NpmRegistry = Awaited<ReturnType<typeof startNpmRegistry>>;

/** Lets npm find a tool that installs every skill but "missing" and "broken". */
export const publishClawHubTool = (registry: NpmRegistry) =>
  registry.publish({ name: 'clawhub', version: '1.0.0', bin: 'tool.js' }, { 'tool.js': TOOL });
