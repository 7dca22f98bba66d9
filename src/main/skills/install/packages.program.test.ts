/*
 * Checks installs and upgrades through the room's skills, with an npm registry started for these
 * tests as the source of packages and of the ClawHub tool. Both tests share one room, so what the
 * first installs is still there in the second.
 */
import fs from 'node:fs';
import { setLanguage } from '@main/ground/i18n';
import { publishClawHubTool } from '@support/clawHubTool';
import { startNpmRegistry } from '@support/npmRegistry';
import { createSkillRoom } from '@support/skillRoom';
import { afterAll, beforeAll, expect, test } from 'vitest';

const HUB = 'https://hub.example';

let room: ReturnType<typeof createSkillRoom>;
let registry: Awaited<ReturnType<typeof startNpmRegistry>>;
beforeAll(async () => {
  setLanguage('en');
  registry = await startNpmRegistry();
  room = createSkillRoom({ getClawHubUrl: () => HUB });
  room.write('home/.npmrc', registry.settings);
  await publishClawHubTool(registry);
  await registry.publish({ name: '@team/report', version: '1.0.0' }, { 'SKILL.md': 'Old.' });
  // Any script that runs leaves the file "ran" behind, so its absence shows that none did.
  const touch = `touch '${room.at('ran')}'`;
  const scripts = { prepack: touch, install: touch };
  // A request without a version gets this one, which is how the upgrade below moves from "Old." to
  // "New.".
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
  // The s flag lets the dot cross line breaks, as npm's output may put the 404 on a later line.
  expect(await install('@team/none')).toMatchObject({
    error: expect.stringMatching(/^npm pack failed for "@team\/none": .*404/s),
  });
});

test('installs and upgrades skills of the public registry by their address', async () => {
  // The empty object stands for "report" from the test before; toMatchObject needs arrays of equal
  // length.
  expect(await install(`${HUB}/skills/ann/pdf`)).toMatchObject({
    skills: [{ id: 'pdf', description: 'From ann/pdf' }, {}],
  });
  // Still two skills, so "pdf" was replaced and no "pdf-1" was added. This address has no owner
  // part and gives the name "pdf" instead of "ann/pdf".
  expect(await room.skills.upgradeSkill('pdf', `${HUB}/skills/pdf`)).toMatchObject({
    skills: [{ description: 'From pdf' }, {}],
  });
  expect(await install(`${HUB}/skills/ann/missing`)).toEqual({
    success: false,
    error: 'ClawHub does not have this skill.',
  });
  // Failures other than a missing skill keep the tool's own message, on a new line after the
  // translated text.
  expect(await install(`${HUB}/skills/ann/broken`)).toMatchObject({
    error: expect.stringContaining('\nThe registry is closed.'),
  });
});
