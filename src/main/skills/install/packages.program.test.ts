import fs from 'node:fs';
import { setLanguage } from '@main/ground/i18n';
import { startNpmRegistry } from '@support/npmRegistry';
import { createSkillRoom } from '@support/skillRoom';
import { afterAll, beforeAll, expect, test } from 'vitest';

const HUB = 'https://hub.example';
/** Does what the registry's own tool does with the arguments that it is given. */
const CLAWHUB = `#!/usr/bin/env node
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

let room: ReturnType<typeof createSkillRoom>;
let registry: Awaited<ReturnType<typeof startNpmRegistry>>;
beforeAll(async () => {
  setLanguage('en');
  registry = await startNpmRegistry();
  room = createSkillRoom({ getClawHubUrl: () => HUB });
  room.write('home/.npmrc', `registry=${registry.url}\nfetch-retries=0\nupdate-notifier=false\n`);
  await registry.publish({ name: 'clawhub', version: '1.0.0', bin: 'tool.js' }, { 'tool.js': CLAWHUB });
  await registry.publish({ name: '@team/report', version: '1.0.0' }, { 'SKILL.md': 'Old.' });
  const touch = `touch '${room.at('ran')}'`;
  const scripts = { prepack: touch, install: touch };
  await registry.publish({ name: '@team/report', version: '2.0.0', scripts }, { 'SKILL.md': 'New.', 'lib/a.js': '' });
});
afterAll(async () => {
  registry.stop();
  await room.close();
});

const install = (source: string) => room.skills.downloadSkill(source);

test('installs a package under its own name, without running its scripts', async () => {
  expect(await install('@team/report@1.0.0')).toMatchObject({ skills: [{ id: 'report', description: 'Old.' }] });
  // An install script is a reason to ask.
  const answer = await room.skills.upgradeSkill('report', '@team/report');
  expect(answer).toMatchObject({ auditReport: { findings: [{ ruleId: 'package.install_script' }] } });
  expect(fs.existsSync(room.at('ran'))).toBe(false);
  const { pendingInstallId } = answer as { pendingInstallId: string };
  expect(await room.skills.confirmPendingInstall(pendingInstallId, 'install')).toEqual(['report']);
  expect(room.store.listSkills()).toMatchObject([{ id: 'report', description: 'New.' }]);
  expect(await install('@team/none')).toMatchObject({
    error: expect.stringMatching(/^npm pack failed for "@team\/none": .*404/s),
  });
});

test('installs and upgrades skills of the public registry by their address', async () => {
  expect(await install(`${HUB}/skills/ann/pdf`)).toMatchObject({
    skills: [{ id: 'pdf', description: 'From ann/pdf' }, {}],
  });
  expect(await room.skills.upgradeSkill('pdf', `${HUB}/skills/pdf`)).toMatchObject({
    skills: [{ description: 'From pdf' }, {}],
  });
  expect(await install(`${HUB}/skills/ann/missing`)).toEqual({
    success: false,
    error: 'ClawHub does not have this skill.',
  });
  expect(await install(`${HUB}/skills/ann/broken`)).toMatchObject({
    error: expect.stringContaining('\nThe registry is closed.'),
  });
});
